import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { ProjectSpaceResult } from '@tevu/contracts/project-spaces';
import type { Page } from '@tevu/shell/page';
import { Effect } from 'effect';
import { localCapability } from '../../backend/spaces/principal.ts';
import { ProjectSpaceError } from '../../backend/spaces/project-space-error.ts';
import type { ShownSpaces } from '../../backend/spaces/shown-spaces.ts';
import type { SpaceAdministration } from '../../backend/spaces/space-administration.ts';
import type { GroupHandlers } from './requests.ts';

/** A refusal has a name for the page; anything else is a fault, and reaches it as one. */
const named = <Value>(work: Effect.Effect<Value, unknown>): Effect.Effect<ProjectSpaceResult<Value>, unknown> =>
  work.pipe(
    Effect.map((value): ProjectSpaceResult<Value> => ({ ok: true, value })),
    Effect.catch((failure) => {
      if (!(failure instanceof ProjectSpaceError)) return Effect.fail(failure);
      const { code, latestName } = failure;
      return Effect.succeed({ ok: false as const, failure: code, ...(latestName !== undefined && { latestName }) });
    }),
  );
const answer = <Value>(run: () => Value) => named(Effect.try({ try: run, catch: (failure) => failure }));

/** No joined server answers yet. */
const remote = () => ({ ok: false as const, failure: 'offline' as const });

export const projectSpaceHandlers = (
  administration: SpaceAdministration,
  shown: ShownSpaces<Page>,
  /** Called after every change. */
  changed: () => void,
): GroupHandlers<IpcEndpoints['projectSpaces'], Page> => {
  const change = <Value>(work: Effect.Effect<Value, unknown>) => Effect.ensuring(work, Effect.sync(changed));
  return {
    snapshot: { local: () => answer(() => administration.snapshot(localCapability, () => true)), remote },
    show: { local: ({ spaceId }, { window }) => answer(() => void shown.show(window, spaceId)), remote },
    create: { local: (request) => change(answer(() => administration.create(localCapability, request))), remote },
    rename: { local: (request) => change(answer(() => administration.rename(localCapability, request))), remote },
    order: { local: (request) => change(answer(() => administration.order(localCapability, request))), remote },
    archive: { local: (request) => change(named(administration.archive(localCapability, request))), remote },
    restore: { local: (request) => change(answer(() => administration.restore(localCapability, request))), remote },
    ownership: { local: () => answer(() => administration.ownership(localCapability)), remote },
    archiveImpact: { local: ({ spaceId }) => answer(() => administration.archiveImpact(localCapability, spaceId)), remote },
    moveResource: {
      local: (request) => change(answer(() => void administration.moveResource(localCapability, request))),
      remote,
    },
  };
};
