import { Data, Effect } from 'effect';
import { type ChildOptions, hangUp, type LaunchTarget, spawnChild } from './child-process.ts';

/** `reason` tells whether the program did not start, wrote too much, took too long or ended badly. */
export class ProgramFailed extends Data.TaggedError('ProgramFailed')<{
  readonly reason: 'start' | 'output' | 'timeout' | 'exit';
  readonly message: string;
  readonly cause?: unknown;
}> {}

export interface ProgramRun extends ChildOptions {
  /** Begins the sentence of a failure, such as "The login shell". */
  readonly label: string;
  readonly target: LaunchTarget;
  readonly timeoutMs: number;
  readonly maximumBytes: number;
  /** Adds what it wrote to its standard error to the end of the answer. */
  readonly withErrors?: boolean;
  /** Also answers what a program wrote that ended with a failure. */
  readonly acceptsFailure?: boolean;
}

/** What a program that ended may still have in its pipe. Something that it left running can hold the pipe open for ever. */
const DRAIN_MS = 200;

/**
 * Runs a program to its end, without input, and answers what it wrote to its standard output. It never outlasts its
 * deadline, its bound or its caller by more than a moment: its whole group is ended then.
 */
export const runProgram = ({
  label,
  target,
  timeoutMs,
  maximumBytes,
  withErrors = false,
  acceptsFailure = false,
  ...options
}: ProgramRun): Effect.Effect<string, ProgramFailed> =>
  Effect.callback<string, ProgramFailed>((resume) => {
    const child = spawnChild(target, options);
    const output: Buffer[] = [];
    const errors: Buffer[] = [];
    let size = 0;
    let drain: NodeJS.Timeout | undefined;

    const release = () => {
      clearTimeout(deadline);
      clearTimeout(drain);
      for (const stream of [child.stdin, child.stdout, child.stderr]) stream.destroy();
    };
    /** Its pipes stay open meanwhile: a script that can't write ends before it has tidied up. */
    const end = async () => {
      clearTimeout(deadline);
      for (const stream of [child.stdout, child.stderr]) stream.removeAllListeners('data').resume();
      await hangUp(child);
      release();
    };
    // Only the first outcome counts.
    const tellFailure = (reason: ProgramFailed['reason'], rest: string, cause?: unknown) =>
      resume(Effect.fail(new ProgramFailed({ reason, message: `${label} ${rest}`, cause })));
    const fail = (...failure: Parameters<typeof tellFailure>) => {
      release();
      tellFailure(...failure);
    };
    const stop = (...failure: Parameters<typeof tellFailure>) => {
      void end();
      tellFailure(...failure);
    };
    const finish = () => {
      if (child.exitCode !== 0 && !(acceptsFailure && output.length > 0))
        return fail('exit', `exited with ${child.signalCode ?? `code ${child.exitCode}`}.`);
      release();
      resume(Effect.succeed(Buffer.concat([...output, ...errors]).toString('utf8')));
    };

    const deadline = setTimeout(() => stop('timeout', `did not finish in ${timeoutMs / 1000} seconds.`), timeoutMs);
    child.once('error', (cause) => fail('start', 'did not start.', cause));
    child.once('close', finish);
    child.once('exit', () => {
      drain = setTimeout(finish, DRAIN_MS);
    });
    child.stdin.end();
    const keepIn = (chunks: Buffer[]) => (chunk: Buffer) => {
      size += chunk.length;
      if (size > maximumBytes) stop('output', 'printed too much output.');
      else chunks.push(chunk);
    };
    child.stdout.on('data', keepIn(output));
    if (withErrors) child.stderr.on('data', keepIn(errors));
    else child.stderr.resume();
    return Effect.promise(end);
  });
