/** Settings, each kept as one small JSON record in a file of its own. */
import { readFile } from 'node:fs/promises';
import { Effect, Semaphore } from 'effect';
import { type AtomicWriteOptions, isMissingFileError, writeJsonFileAtomically } from './atomic-files.ts';
import { causeHelpers, wrappingFailure } from './effect-boundary.ts';
import { createTevuLogger } from './logger.ts';

export { isMissingFileError } from './atomic-files.ts';

const logger = createTevuLogger('preferences');

/** Its cause tells a missing file, invalid JSON and everything else apart. */
export class PreferenceFileFailure extends wrappingFailure('PreferenceFileFailure') {}
const { io, rewrap } = causeHelpers(PreferenceFileFailure);

export const isMissing = ({ cause }: PreferenceFileFailure): boolean => isMissingFileError(cause);
export const isDamaged = ({ cause }: PreferenceFileFailure): boolean => cause instanceof SyntaxError;

/** What the decoder makes of the file's JSON value. */
export const readPreferenceFile = <Value>(path: string, decode: (value: unknown) => Value) =>
  io(async () => decode(JSON.parse(await readFile(path, 'utf8'))));

export const writePreferenceFile = (path: string, record: object, options?: AtomicWriteOptions) =>
  rewrap(writeJsonFileAtomically(path, record, options));

export interface PreferenceFileOptions<Preference> {
  readonly path: string;
  readonly defaultValue: Preference;
  /** The record that the file holds, or null when it holds none. */
  readonly decode: (value: unknown) => Preference | null;
  readonly version?: number;
  /** Begins the names of the operations in traces. */
  readonly name?: string;
}
type Listener<Preference> = (preference: Preference) => void;

/** One record of settings: read once, answered from memory, and written one change at a time. */
export class PreferenceFile<Preference extends object> {
  readonly #options: PreferenceFileOptions<Preference>;
  readonly #writes = Semaphore.makeUnsafe(1);
  readonly #listeners = new Set<Listener<Preference>>();
  #value: Preference;

  constructor(options: PreferenceFileOptions<Preference>) {
    this.#options = options;
    this.#value = { ...options.defaultValue };
  }

  /** A missing or damaged file leaves the defaults in force, and a damaged one stays as it is until the next change. */
  load(): Effect.Effect<void, PreferenceFileFailure> {
    const { path, decode } = this.#options;
    const take = (preference: Preference | null): void => {
      if (preference) this.#value = preference;
      else logger.warn('A settings file is damaged; its defaults apply.', { path });
    };
    return readPreferenceFile(path, decode).pipe(
      Effect.catchIf(isDamaged, () => Effect.succeed(null)),
      Effect.map(take),
      Effect.catchIf(isMissing, () => Effect.void),
    );
  }

  get(): Preference {
    return { ...this.#value };
  }

  /**
   * Writes what the change makes of the record held at that moment. Listeners are told before the next change begins, so
   * they hear of the changes in the order in which they were made. A change that answers the record itself writes nothing.
   */
  update(change: (current: Preference) => Preference): Effect.Effect<Preference, PreferenceFileFailure> {
    const { path, version = 1, name = 'PreferenceStore' } = this.#options;
    const write = Effect.suspend(() => {
      const next = change(this.#value);
      if (next === this.#value) return Effect.succeed(this.get());
      return writePreferenceFile(path, { version, ...next }).pipe(
        Effect.map(() => {
          this.#value = { ...next };
          this.#announce();
          return this.get();
        }),
      );
    });
    return this.#writes.withPermit(Effect.uninterruptible(write)).pipe(Effect.withSpan(`${name}.set`));
  }

  /** Answers how to stop listening. */
  subscribe(listener: Listener<Preference>): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  #announce(): void {
    for (const listener of this.#listeners) {
      try {
        listener(this.get());
      } catch (error) {
        logger.error('A listener to a setting failed.', error);
      }
    }
  }
}

/** A settings file whose whole record is set at once. */
export class PreferenceStore<Preference extends object> extends PreferenceFile<Preference> {
  set(preference: Preference): Effect.Effect<Preference, PreferenceFileFailure> {
    return this.update(() => preference);
  }
}
