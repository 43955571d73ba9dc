/** The agent programs that a person added. The values of their environment are often keys, so they lie sealed in the file. */
import { readFile } from 'node:fs/promises';
import type { CustomAgentSummary } from '@tevu/contracts/custom-agents';
import { CUSTOM_AGENT_LIMITS, customAgentArgs, customAgentId, isCustomAgentEnvName } from '@tevu/contracts/custom-agents';
import { anyText, decoder, list, literal, mapOf, nullable, record, type TypeOf, when } from '@tevu/contracts/decoder-kit';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import { isMissingFileError, writeFileAtomically } from '../../core/atomic-files.ts';
import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';
import { createTevuLogger, registerSecretValue } from '../../core/logger.ts';
import type { SecretCipher } from '../../core/sealed-secrets.ts';

/**
 * Keeps the added agents in memory, mirrors them to one JSON file and seals their environment
 * values with the given cipher. load fills the list and has to run before the other methods; save
 * and remove both go through #change, which writes the file first and swaps the list in memory
 * afterwards. An entry pairs the stored form, sealed text included, with the opened values. list
 * gives out neither of these two, while configs and checkEnv hand out values in clear.
 */
const logger = createTevuLogger('custom-agents');

/** Of the store's file, or of what a change asks for. Its message is for the person. */
export class CustomAgentFailure extends wrappingFailure('CustomAgentFailure') {}
const { io, rewrap, sync } = causeHelpers(CustomAgentFailure);

/**
 * Variable names are stored in clear and in order, their values only inside secret: base64 of the
 * encrypted JSON { values: { NAME: value } }. So the names can still be listed when secret cannot
 * be opened.
 */
const storedAgent = record({
  id: customAgentId,
  name: anyText,
  command: anyText,
  args: customAgentArgs,
  envNames: list(when(isCustomAgentEnvName), CUSTOM_AGENT_LIMITS.env),
  usagePrompt: nullable(anyText),
  secret: nullable(anyText),
});
type StoredAgent = TypeOf<typeof storedAgent>;
const parseAgentFile = decoder(
  record({ version: literal(1), agents: list(storedAgent, CUSTOM_AGENT_LIMITS.agents) }),
  'Invalid agents.',
);
const parseSecret = decoder(record({ values: mapOf(anyText, CUSTOM_AGENT_LIMITS.env) }), 'Invalid secret.');

export interface EnvironmentEntry {
  readonly name: string;
  /** Null keeps the value that is saved under the name. */
  readonly value: string | null;
}
export interface CustomAgentInput {
  readonly id: string;
  readonly name: string;
  readonly command: string;
  readonly args: readonly string[];
  readonly env: readonly EnvironmentEntry[];
  readonly usagePrompt: string | null;
}
/** With the values: never for a page. */
export interface CustomAgentConfig extends Omit<CustomAgentInput, 'env'> {
  readonly env: readonly { readonly name: string; readonly value: string }[];
}

interface Entry {
  readonly stored: StoredAgent;
  /** Null when there are none, or this computer cannot open them. */
  readonly values: Readonly<Record<string, string>> | null;
}
export interface CustomAgentStoreOptions {
  readonly path: string;
  readonly cipher: SecretCipher;
  readonly resolve: (command: string) => Promise<string | null>;
}

export class CustomAgentStore {
  readonly #options: CustomAgentStoreOptions;
  /**
   * One permit lines changes up, so each works on the list that the one before it left. Two saves
   * at once could otherwise lose one of them.
   */
  readonly #writes = Semaphore.makeUnsafe(1);
  #entries: readonly Entry[] = [];
  #isReadOnly = false;

  constructor(options: CustomAgentStoreOptions) {
    this.#options = options;
  }

  /** Once, at the start. A file of a newer build stays as it is, and nothing can be changed. */
  readonly load: Effect.Effect<void, CustomAgentFailure> = Effect.suspend(() =>
    Effect.map(
      io(() =>
        readFile(this.#options.path, 'utf8').catch((failure) => (isMissingFileError(failure) ? null : Promise.reject(failure))),
      ),
      (text) => {
        // No file yet means an empty list that may be changed; other read errors fail load itself.
        if (text === null) return;
        try {
          // The list is replaced only once the whole file has been decoded. One invalid agent
          // leaves it empty and read-only, so that no later save overwrites the file. A secret
          // that cannot be opened is not such a case, since #open returns null for it.
          this.#entries = parseAgentFile(JSON.parse(text)).agents.map((stored) => ({
            stored,
            values: this.#open(stored.secret),
          }));
        } catch (failure) {
          this.#isReadOnly = true;
          logger.warn('The added agent programs cannot be read, so they cannot be changed.', failure);
        }
      },
    ),
  );

  #open(secret: string | null): Record<string, string> | null {
    if (secret === null) return null;
    try {
      const { values } = parseSecret(JSON.parse(this.#options.cipher.decrypt(Buffer.from(secret, 'base64'))));
      for (const value of Object.values(values)) registerSecretValue(value);
      return values;
    } catch {
      // The person can enter them again.
      return null;
    }
  }

  list(): Effect.Effect<CustomAgentSummary[]> {
    // A failing lookup gives null for that agent alone. Without the catch it would reject
    // Promise.all and, through Effect.promise, surface as a defect.
    const summary = async ({ stored: { secret: _secret, ...agent } }: Entry): Promise<CustomAgentSummary> => ({
      ...agent,
      resolvedCommand: await this.#options.resolve(agent.command).catch(() => null),
    });
    return Effect.promise(() => Promise.all(this.#entries.map(summary)));
  }

  configs(): CustomAgentConfig[] {
    return this.#entries.map(({ stored: { envNames, secret: _secret, ...agent }, values }) => ({
      ...agent,
      env: envNames.flatMap((name) => {
        // Names whose values are not open are left out, so env can be shorter than the saved
        // names.
        const value = values?.[name];
        return value === undefined ? [] : [{ name, value }];
      }),
    }));
  }

  /** For a check before the agent is saved. */
  checkEnv(env: readonly EnvironmentEntry[], savedAgentId: string | null): Record<string, string> {
    return mergeEnv(env, this.#entries.find(({ stored }) => stored.id === savedAgentId)?.values ?? null);
  }

  assertWritable(): void {
    if (this.#isReadOnly) throw new Error(sourceText('error.provider.customAgentsReadOnly'));
  }

  save(input: CustomAgentInput): Effect.Effect<void, CustomAgentFailure> {
    return this.#change((entries) => {
      const place = entries.findIndex(({ stored }) => stored.id === input.id);
      // For an unknown id place is -1, which leaves before undefined; the entry is then appended
      // and counts against the limit. A replacement keeps its position and works on a full list
      // too.
      const before = entries[place];
      if (!before && entries.length >= CUSTOM_AGENT_LIMITS.agents) {
        throw new Error(sourceText('error.provider.customAgentTooMany', { count: CUSTOM_AGENT_LIMITS.agents }));
      }
      const entry = this.#entryOf(input, before);
      return before ? entries.with(place, entry) : [...entries, entry];
    });
  }

  #entryOf({ env, ...agent }: CustomAgentInput, before: Entry | undefined): Entry {
    const envNames = env.map(({ name }) => name);
    const shared = { ...agent, args: [...agent.args], envNames };
    // Values that this computer cannot open stay for one that can.
    const isUntouched = env.every(({ value }) => value === null) && before?.stored.envNames.join() === envNames.join();
    if (before && isUntouched) return { stored: { ...shared, secret: before.stored.secret }, values: before.values };
    // An empty env drops the saved secret, and does so even where the cipher cannot persist.
    if (env.length === 0) return { stored: { ...shared, secret: null }, values: null };
    const { cipher } = this.#options;
    // Built from the names in env alone. With A=1 and B=2 saved, the entries A null and C 3 give
    // A=1 and C=3, and B is gone. If the saved values could not be opened, A throws here, before
    // anything is written.
    const values = mergeEnv(env, before?.values ?? null);
    if (!cipher.canPersist()) throw new Error(sourceText('error.provider.noSecureStorage'));
    for (const value of Object.values(values)) registerSecretValue(value);
    const secret = Buffer.from(cipher.encrypt(JSON.stringify({ values }))).toString('base64');
    return { stored: { ...shared, secret }, values };
  }

  remove(id: string): Effect.Effect<void, CustomAgentFailure> {
    return this.#change((entries) => {
      const left = entries.filter(({ stored }) => stored.id !== id);
      // Null tells #change that nothing matched, so an unknown id causes no write.
      return left.length === entries.length ? null : left;
    });
  }

  /** What a failed write leaves in the file stays true. */
  #change(next: (entries: readonly Entry[]) => readonly Entry[] | null): Effect.Effect<void, CustomAgentFailure> {
    const change = Effect.gen({ self: this }, function* () {
      const changed = yield* sync(() => {
        this.assertWritable();
        return next(this.#entries);
      });
      if (changed === null) return;
      const text = `${JSON.stringify({ version: 1, agents: changed.map(({ stored }) => stored) })}\n`;
      yield* rewrap(writeFileAtomically(this.#options.path, text, { createDirectory: true }));
      this.#entries = changed;
    });
    // Interruption can end the wait for the permit but not a change under way, which could
    // otherwise stop between the file write and the new list.
    return this.#writes.withPermits(1)(Effect.uninterruptible(change));
  }
}

const mergeEnv = (env: readonly EnvironmentEntry[], saved: Readonly<Record<string, string>> | null): Record<string, string> =>
  Object.fromEntries(
    env.map(({ name, value }) => {
      // Only a missing value falls back to the saved one; an empty text counts as a value. hasOwn
      // keeps a name such as constructor from finding an inherited member.
      const known = value ?? (saved && Object.hasOwn(saved, name) ? saved[name] : undefined);
      if (known === undefined) throw new Error(sourceText('error.provider.customAgentValueMissing', { name }));
      return [name, known];
    }),
  );
