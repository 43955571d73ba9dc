/** The search path that a person's shell setup gives, under which agent programs start. */
import { userInfo } from 'node:os';
import { delimiter, dirname } from 'node:path';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect, Fiber } from 'effect';
import { readPreferenceFile, writePreferenceFile } from '../../core/preference-file.ts';
import type { LaunchTarget } from '../../core/processes/child-process.ts';
import { type ProgramFailed, runProgram } from '../../core/processes/run-program.ts';

const LOGIN_SHELL_TIMEOUT_MS = 10_000;
const LOGIN_SHELL_MAX_OUTPUT_BYTES = 1_048_576;

/** Set-ups that start a terminal of their own, or ask whether to update, would wait for ever. */
const QUIET = { TERM: 'dumb', DISABLE_AUTO_UPDATE: 'true', ZSH_TMUX_AUTOSTART: 'false' };

/** The shell reads what it reads for a new terminal window: people set their path in either of its files. */
export const loginShellCommand = (): LaunchTarget => ({
  command: process.env.SHELL || userInfo().shell || '/bin/sh',
  args: ['-i', '-l', '-c'],
});

/**
 * Runs a script in the person's shell and answers its output. The shell leads a session without a terminal: one that
 * shared ours could stop the whole application when it reaches for the terminal.
 */
export const runInLoginShell = (
  script: string,
  { command, args }: LaunchTarget = loginShellCommand(),
): Effect.Effect<string, ProgramFailed> =>
  runProgram({
    label: 'The login shell',
    target: { command, args: [...args, script] },
    env: { ...process.env, ...QUIET },
    timeoutMs: LOGIN_SHELL_TIMEOUT_MS,
    maximumBytes: LOGIN_SHELL_MAX_OUTPUT_BYTES,
  });

// Set-ups print greetings. These commands are written the same in every shell.
const MARK = '__tevu_path__';
const PRINT_PATH = `echo ${MARK}; printenv PATH; echo ${MARK}`;
const printedPath = (output: string): string | null => output.split(MARK)[1]?.trim() || null;

const ANSWER_KEPT_MS = 30_000;
/** A set-up can take many seconds. Whoever has the path of an earlier time waits no longer than this for a new one. */
const PATIENCE_MS = 2000;

const decodePath = (value: unknown): string | null =>
  isDynamicRecord(value) && isString(value.path) && value.path !== '' ? value.path : null;

export interface LaunchPathsOptions {
  readonly shell?: LaunchTarget;
  /** Remembers the path from one run of the application to the next. */
  readonly file?: string;
  readonly patienceMs?: number;
}

/** Asks the shell once for all programs that are looked for together, and again when a person may have installed one. */
export class LaunchPaths {
  readonly #options: LaunchPathsOptions;
  #earlier: Promise<string | null> | undefined;
  #answer: Fiber.Fiber<string | null> | undefined;
  #askedAt = 0;

  constructor(options: LaunchPathsOptions = {}) {
    this.#options = options;
  }

  /** Null when the shell gives none; on Windows every program has the path already. */
  readonly loginShellPath = Effect.fn('LaunchPaths.loginShellPath')({ self: this }, function* () {
    if (process.platform === 'win32') return null;
    this.#earlier ??= this.#readEarlier();
    if (!this.#answer || Date.now() - this.#askedAt > ANSWER_KEPT_MS) {
      this.#askedAt = Date.now();
      this.#answer = Effect.runFork(this.#ask());
    }
    const answer = Fiber.join(this.#answer);
    const earlier = yield* Effect.promise(() => this.#earlier!);
    if (earlier === null) return yield* answer;
    const duration = this.#options.patienceMs ?? PATIENCE_MS;
    const given = yield* Effect.timeoutOrElse(answer, { duration, orElse: () => Effect.succeed(null) });
    return given ?? earlier;
  });

  /** Ends a shell that is still at it. */
  readonly stop: Effect.Effect<void> = Effect.suspend(() => (this.#answer ? Fiber.interrupt(this.#answer) : Effect.void));

  readonly #ask = Effect.fnUntraced({ self: this }, function* () {
    const output = yield* Effect.orElseSucceed(runInLoginShell(PRINT_PATH, this.#options.shell), () => '');
    const path = printedPath(output);
    if (path === null) return null;
    this.#earlier = Promise.resolve(path);
    const { file } = this.#options;
    // Without the file the next run only waits longer.
    if (file) yield* Effect.ignore(writePreferenceFile(file, { path }, { createDirectory: true }));
    return path;
  });

  #readEarlier(): Promise<string | null> {
    const { file } = this.#options;
    return file
      ? Effect.runPromise(Effect.orElseSucceed(readPreferenceFile(file, decodePath), () => null))
      : Promise.resolve(null);
  }

  /**
   * The path for a program. One that a new shell would not find gets its own folder too, and the path of the terminal that
   * started the application: a script finds there the runtime with which it was installed. Absent where a program needs none of
   * its own.
   */
  readonly cliLaunchPath = Effect.fn('LaunchPaths.cliLaunchPath')({ self: this }, function* (executable?: string) {
    if (process.platform === 'win32') return undefined;
    const ofTerminal = process.env.PATH ?? '';
    const path = (yield* this.loginShellPath()) ?? ofTerminal;
    const known = path.split(delimiter);
    const folder = executable && dirname(executable);
    if (!folder || known.includes(folder)) return path;
    return [path, folder, ...ofTerminal.split(delimiter).filter((place) => !known.includes(place))].join(delimiter);
  });
}

export const cliPathEnvironment = ({ launchPath }: { readonly launchPath?: string }): { PATH?: string } =>
  launchPath ? { PATH: launchPath } : {};
