import { spawn } from 'node:child_process';

let next: { readonly program: string; readonly arguments: readonly string[] } | null = null;

/** Starts a program once this process has exited, in place of any that was asked for before. */
export const relaunchAfterExit = (program: string, programArguments: readonly string[]): void => {
  if (!next) {
    process.once('exit', () => {
      if (next) spawn(next.program, next.arguments, { detached: true, stdio: 'ignore' }).unref();
    });
  }
  next = { program, arguments: programArguments };
};
