/** Finds the agent program of a provider on this computer, makes sure that it runs, and reads its version. */
import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { delimiter, dirname, join } from 'node:path';
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Data, Effect } from 'effect';
import { type ProgramFailed, runProgram } from '../../core/processes/run-program.ts';
import { cliSpawnTarget } from './launch-target.ts';
import type { LaunchPaths } from './login-shell.ts';
import {
  bundledProviderExecutable,
  executableFiles,
  posixFallbackPaths,
  searchPathCandidates,
  windowsFallbackPaths,
} from './program-paths.ts';

/** Providers with a program of their own: the others run on pi, or on a command that a person entered. */
export type ProgramProvider = Exclude<ProviderId, 'inception' | 'deepseek' | 'openrouter' | 'acp'>;

/** "managed" is the copy that the application installed, "system" the person's own. */
export type ProgramSource = 'managed' | 'system';
export interface LocatedProgram {
  readonly executable: string;
  readonly version: string;
  readonly source: ProgramSource;
  /** The search path under which it is to be started. */
  readonly launchPath?: string;
}

export type CliFailureCode = 'outdated' | 'invalid' | 'missing' | 'timeout';
export class CodexCliError extends Data.TaggedError('CodexCliError')<{
  readonly message: string;
  readonly code: CliFailureCode;
}> {}

/** Reads the version through a protected route, which must see every start of the program. */
export interface CliVersionReader {
  readVersion(run: {
    readonly executable: string;
    readonly args: readonly string[];
    readonly timeoutMs: number;
    readonly env: NodeJS.ProcessEnv;
  }): Effect.Effect<string, ProgramFailed>;
}

export interface ResolveProgramInput {
  /** The managed copy; null for none, left out for the one that comes with the application. */
  readonly bundledExecutable?: string | null;
  /** Takes the place of every search for the person's own installation. */
  readonly systemCandidates?: readonly string[];
  readonly claude?: CliVersionReader;
}

interface ProgramRow {
  readonly command: string;
  readonly minimum?: string;
  readonly outdated?: (version: string) => string;
  readonly notStarted: () => string;
  readonly managedNotStarted?: () => string;
  readonly missing: () => string;
}
const native = (provider: ProgramProvider, command: string): ProgramRow => {
  const name = { provider: agentProviderName(provider) };
  return {
    command,
    notStarted: () => sourceText('error.provider.nativeNotStarted', name),
    missing: () => sourceText('error.provider.nativeMissing', name),
  };
};

export const MINIMUM_CODEX_VERSION = '0.120.0';
export const MINIMUM_CLAUDE_VERSION = '2.1.0';
export const MINIMUM_GROK_VERSION = '0.1.0';
export const MINIMUM_CLINE_VERSION = '3.0.0';
const PROGRAMS: Readonly<Record<ProgramProvider, ProgramRow>> = {
  codex: {
    command: 'codex',
    minimum: MINIMUM_CODEX_VERSION,
    outdated: (version) => sourceText('error.provider.codexOutdated', { version }),
    notStarted: () => sourceText('error.provider.codexNotStartedHint'),
    managedNotStarted: () => sourceText('error.provider.codexManagedNotStarted'),
    missing: () => sourceText('error.provider.codexMissing'),
  },
  claude: {
    command: 'claude',
    minimum: MINIMUM_CLAUDE_VERSION,
    outdated: (version) => sourceText('error.provider.claudeOutdated', { version }),
    notStarted: () => sourceText('error.provider.claudeNotStartedHint'),
    managedNotStarted: () => sourceText('error.provider.claudeManagedNotStarted'),
    missing: () => sourceText('error.provider.claudeMissing'),
  },
  grok: {
    command: 'grok',
    minimum: MINIMUM_GROK_VERSION,
    outdated: (version) => sourceText('error.provider.grokOutdated', { version }),
    notStarted: () => sourceText('error.provider.grokNotStartedHint'),
    missing: () => sourceText('error.provider.grokMissing'),
  },
  cline: {
    command: 'cline',
    minimum: MINIMUM_CLINE_VERSION,
    outdated: (version) => sourceText('error.provider.clineOutdated', { version }),
    notStarted: () => sourceText('error.provider.clineNotStarted'),
    missing: () => sourceText('error.provider.clineMissing'),
  },
  opencode: {
    command: 'opencode',
    notStarted: () => sourceText('error.provider.opencodeNotStarted'),
    missing: () => sourceText('error.provider.opencodeMissing'),
  },
  antigravity: {
    command: 'antigravity',
    notStarted: () => sourceText('error.provider.antigravityNotStarted'),
    missing: () => sourceText('error.provider.antigravityMissing'),
  },
  pi: { ...native('pi', 'pi'), minimum: '1.1.0', outdated: (version) => sourceText('error.provider.piOutdated', { version }) },
  muse: native('muse', 'muse'),
  cursor: native('cursor', 'cursor-agent'),
};

/** Providers whose managed copy may come with the application itself. */
const BUNDLED: readonly ProgramProvider[] = ['codex', 'claude', 'grok', 'opencode'];

/** A program that a person chose for a provider: the application neither looks for another nor replaces it. */
export const configuredCliPath = (provider: ProviderId): string | null =>
  process.env[`TEVU_${provider.toUpperCase()}_PATH`]?.trim() || null;

/** The first version in a text such as "codex-cli 0.120.0" or "2025.12.17-996666f". */
export const parseCliVersion = (output: string): string | null => /\d+\.\d+\.\d+(?:-[0-9A-Za-z.-]+)?/.exec(output)?.[0] ?? null;

/** A pre-release counts as the version that it leads to. */
export const isOlderVersion = (version: string, minimum: string): boolean => {
  const parts = (text: string) => text.split(/[.-]/, 3).map(Number);
  const wanted = parts(minimum);
  const difference = parts(version)
    .map((part, index) => part - (wanted[index] ?? 0))
    .find((part) => part !== 0);
  return difference !== undefined && difference < 0;
};

const manifestVersion = (content: string): string | null => {
  try {
    const manifest: unknown = JSON.parse(content);
    return isDynamicRecord(manifest) && isString(manifest.version) ? manifest.version : null;
  } catch {
    return null;
  }
};
const unreadable = (message: string) => new CodexCliError({ message, code: 'invalid' });
export const parseAntigravityVersion = (content: string): string => {
  const version = manifestVersion(content);
  if (!version || !/^\d+\.\d+\.\d+$/.test(version)) throw unreadable(sourceText('error.provider.antigravityVersionUnreadable'));
  return version;
};
export const parseCursorManifestVersion = (content: string): string => {
  const version = parseCliVersion(manifestVersion(content) ?? '');
  if (!version) throw unreadable(sourceText('error.provider.cursorVersionUnreadable'));
  return version;
};

/** Antigravity has no command that tells its version: its installation holds this file beside the program's folder. */
const ANTIGRAVITY_MANIFEST = 'package.json';
/** Some programs try to reach their service first, which takes ten seconds on a computer without a network. */
const CLI_VERSION_TIMEOUT_MS = 30_000;
const CLI_VERSION_MAX_OUTPUT_BYTES = 65_536;

interface Candidate {
  readonly executable: string;
  readonly source: ProgramSource;
}
interface FailedCandidate extends Candidate {
  readonly outdatedVersion?: string;
}

export class ProgramDetection {
  readonly #launchPaths: Pick<LaunchPaths, 'cliLaunchPath' | 'loginShellPath'>;
  readonly #resources: string | null;

  constructor(options: {
    readonly launchPaths: Pick<LaunchPaths, 'cliLaunchPath' | 'loginShellPath'>;
    readonly resources?: string | null;
  }) {
    this.#launchPaths = options.launchPaths;
    this.#resources = options.resources ?? null;
  }

  /** The first program that starts and is new enough; else the failure that helps most. */
  readonly resolve = Effect.fn('ProgramDetection.resolve')(
    { self: this },
    function* (provider: ProgramProvider, input: ResolveProgramInput = {}) {
      const row = PROGRAMS[provider];
      const failed: FailedCandidate[] = [];
      for (const candidate of yield* this.#candidates(provider, input)) {
        const launchPath = yield* this.#launchPaths.cliLaunchPath(candidate.executable);
        const version = yield* this.#version(provider, candidate.executable, launchPath, input.claude);
        if (version && !(row.minimum && isOlderVersion(version, row.minimum))) {
          const located: LocatedProgram = { ...candidate, version, ...(launchPath !== undefined && { launchPath }) };
          return located;
        }
        failed.push({ ...candidate, ...(version && { outdatedVersion: version }) });
      }
      return yield* this.#failure(provider, failed);
    },
  );

  #failure(provider: ProgramProvider, failed: readonly FailedCandidate[]): CodexCliError {
    const row = PROGRAMS[provider];
    const outdated = failed.filter(({ outdatedVersion }) => outdatedVersion).at(provider === 'pi' ? -1 : 0)?.outdatedVersion;
    if (outdated && row.outdated) return new CodexCliError({ message: row.outdated(outdated), code: 'outdated' });
    const [first] = failed;
    if (!first) return new CodexCliError({ message: row.missing(), code: 'missing' });
    const notStarted = first.source === 'managed' && row.managedNotStarted ? row.managedNotStarted : row.notStarted;
    return new CodexCliError({ message: notStarted(), code: 'invalid' });
  }

  /** Null when the program does not start or tells no version. Only a program that hangs ends the whole search. */
  #version(provider: ProgramProvider, executable: string, launchPath: string | undefined, reader?: CliVersionReader) {
    if (provider === 'antigravity') {
      const manifest = join(dirname(dirname(executable)), ANTIGRAVITY_MANIFEST);
      return Effect.promise(() =>
        readFile(manifest, 'utf8')
          .then(parseAntigravityVersion)
          .catch(() => null),
      );
    }
    const env = { ...process.env, ...(launchPath !== undefined && { PATH: launchPath }) };
    const args = ['--version'];
    const read = reader
      ? reader.readVersion({ executable, args, timeoutMs: CLI_VERSION_TIMEOUT_MS, env })
      : runProgram({
          label: agentProviderName(provider),
          target: cliSpawnTarget(executable, args),
          env,
          timeoutMs: CLI_VERSION_TIMEOUT_MS,
          maximumBytes: CLI_VERSION_MAX_OUTPUT_BYTES,
          // pi tells its version there.
          withErrors: true,
        });
    return Effect.matchEffect(read, {
      onSuccess: (output) => Effect.succeed(parseCliVersion(output)),
      onFailure: ({ reason }) => {
        const message = sourceText('error.provider.cliTimedOutRefresh', { provider: agentProviderName(provider) });
        return reason === 'timeout' ? Effect.fail(new CodexCliError({ message, code: 'timeout' })) : Effect.succeed(null);
      },
    });
  }

  readonly #candidates = Effect.fnUntraced({ self: this }, function* (provider: ProgramProvider, input: ResolveProgramInput) {
    const configured = configuredCliPath(provider);
    const own = input.systemCandidates ?? (configured ? [configured] : yield* this.#installed(provider));
    const system = yield* Effect.promise(() => executableFiles(own));
    const { bundledExecutable = this.#bundled(provider) } = input;
    const managed = configured || !bundledExecutable ? [] : yield* Effect.promise(() => executableFiles([bundledExecutable]));
    return [
      ...system.map((executable): Candidate => ({ executable, source: 'system' })),
      ...managed.filter((path) => !system.includes(path)).map((executable): Candidate => ({ executable, source: 'managed' })),
    ];
  });

  /** Where a new shell finds the program, or the terminal that started the application; else the usual folders. */
  readonly #installed = Effect.fnUntraced({ self: this }, function* (provider: ProgramProvider) {
    if (provider === 'antigravity') return [];
    const { command } = PROGRAMS[provider];
    const searchPath = [yield* this.#launchPaths.loginShellPath(), process.env.PATH].filter(Boolean).join(delimiter);
    const onPath = yield* Effect.promise(() => executableFiles(searchPathCandidates(command, searchPath)));
    if (onPath.length > 0) return onPath;
    return process.platform === 'win32' ? windowsFallbackPaths(command, homedir()) : posixFallbackPaths(command, homedir());
  });

  #bundled(provider: ProgramProvider): string | null {
    return BUNDLED.includes(provider)
      ? bundledProviderExecutable(provider, process.platform, process.arch, this.#resources)
      : null;
  }
}
