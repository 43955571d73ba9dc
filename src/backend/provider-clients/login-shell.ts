/** The search path that a person's shell setup gives, under which agent programs start. */
import { userInfo } from 'node:os';
import { delimiter, dirname } from 'node:path';
import { Effect } from 'effect';
import type { LaunchTarget } from '../processes/child-process.ts';
import { type ProgramFailed, runProgram } from '../processes/run-program.ts';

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

const KEPT_MS = 30_000;

/** Asks the shell once for all programs that are looked for together, and again when a person may have installed one. */
export class LaunchPaths {
  readonly #shell: LaunchTarget | undefined;
  #answer: Promise<string | null> | undefined;
  #askedAt = 0;

  constructor(shell?: LaunchTarget) {
    this.#shell = shell;
  }

  /** Null when the shell gives none; on Windows every program has the path already. */
  loginShellPath(): Effect.Effect<string | null> {
    return Effect.promise(() => {
      if (process.platform === 'win32') return Promise.resolve(null);
      if (!this.#answer || Date.now() - this.#askedAt > KEPT_MS) {
        this.#askedAt = Date.now();
        this.#answer = Effect.runPromise(
          Effect.match(runInLoginShell(PRINT_PATH, this.#shell), { onSuccess: printedPath, onFailure: () => null }),
        );
      }
      return this.#answer;
    });
  }

  /**
   * The path for a program, with the program's own folder at its end: a script finds there the runtime with which it was
   * installed. Absent where a program needs none of its own.
   */
  readonly cliLaunchPath = Effect.fn('LaunchPaths.cliLaunchPath')({ self: this }, function* (executable?: string) {
    if (process.platform === 'win32') return undefined;
    const path = (yield* this.loginShellPath()) ?? process.env.PATH ?? '';
    const folder = executable && dirname(executable);
    return !folder || path.split(delimiter).includes(folder) ? path : `${path}${delimiter}${folder}`;
  });
}

export const cliPathEnvironment = ({ launchPath }: { readonly launchPath?: string }): { PATH?: string } =>
  launchPath ? { PATH: launchPath } : {};
