/** The providers that a person turned off, in the order in which that happened. */
import { type ProviderId, providerId } from '@tevu/contracts/agents';
import { type Decoder, decoder, list, literal, record } from '@tevu/contracts/decoder-kit';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { isMissing, PreferenceFileFailure, readPreferenceFile, writePreferenceFile } from '../../core/preference-file.ts';

const logger = createTevuLogger('provider-use');

interface ProviderUseFile {
  version: 1;
  off: ProviderId[];
}
const decodeFile: Decoder<ProviderUseFile> = decoder(
  record({ version: literal(1), off: list(providerId, Number.POSITIVE_INFINITY, { distinct: (id) => id }) }),
  'Invalid provider use settings.',
);

export class ProviderUseSettingsStore {
  readonly #path: string;
  readonly #writes = Semaphore.makeUnsafe(1);
  #off: readonly ProviderId[] = [];
  /** A file that could not be read is kept as it is: it may hold more than this version knows. */
  #isReadOnly = false;

  constructor(path: string) {
    this.#path = path;
  }

  /** Never fails: with a file that cannot be read every provider is on. */
  readonly load: Effect.Effect<void> = Effect.suspend(() => readPreferenceFile(this.#path, decodeFile)).pipe(
    Effect.match({
      onSuccess: ({ off }) => {
        this.#off = off;
      },
      onFailure: (failure) => {
        if (isMissing(failure)) return;
        this.#isReadOnly = true;
        logger.warn('The providers that are off could not be read, so all are on.', failure);
      },
    }),
    Effect.withSpan('ProviderUseSettings.load'),
  );

  off(): ProviderId[] {
    return [...this.#off];
  }

  set(provider: ProviderId, isOn: boolean): Effect.Effect<void, PreferenceFileFailure> {
    const write = Effect.suspend(() => {
      if (this.#isReadOnly)
        return Effect.fail(new PreferenceFileFailure({ cause: new Error(sourceText('error.provider.useSettingsReadOnly')) }));
      const others = this.#off.filter((id) => id !== provider);
      const off = isOn ? others : [...others, provider];
      return Effect.map(writePreferenceFile(this.#path, { version: 1, off }, { createDirectory: true }), () => {
        this.#off = off;
      });
    });
    return this.#writes.withPermit(Effect.uninterruptible(write)).pipe(Effect.withSpan('ProviderUseSettings.set'));
  }
}
