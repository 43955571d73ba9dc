/** What was chosen when the application was set up for the first time. */

import { AGENT_PROVIDERS, modelId } from '@tevu/contracts/agents';
import type { AppSetup, AppSetupState } from '@tevu/contracts/app-records';
import { literal, oneOf, REFUSED, record, spare, time } from '@tevu/contracts/decoder-kit';
import { Effect } from 'effect';
import { isDamaged, isMissing, readPreferenceFile, writePreferenceFile } from './preference-file.ts';

const setupFile = record({
  version: literal(2),
  preferredProvider: oneOf(AGENT_PROVIDERS),
  preferredModel: spare(modelId, 'preferred model'),
  completedAt: time,
});

const NOT_COMPLETED: AppSetupState = { completed: false, preferredProvider: null, preferredModel: null };

const decodeSetupFile = (value: unknown): AppSetupState => {
  const file = setupFile.read(value);
  if (file === REFUSED) return NOT_COMPLETED;
  return { completed: true, preferredProvider: file.preferredProvider, preferredModel: file.preferredModel ?? null };
};

/** A missing or damaged file counts as a first start. */
export const readSetupState = (path: string) =>
  readPreferenceFile(path, decodeSetupFile).pipe(
    Effect.catchIf(
      (failure) => isMissing(failure) || isDamaged(failure),
      () => Effect.succeed(NOT_COMPLETED),
    ),
  );

export const writeSetupState = (path: string, { preferredProvider, preferredModel }: AppSetup) =>
  writePreferenceFile(path, {
    version: 2,
    preferredProvider,
    ...(preferredModel !== null && { preferredModel }),
    completedAt: new Date().toISOString(),
  }).pipe(Effect.map((): AppSetupState => ({ completed: true, preferredProvider, preferredModel })));
