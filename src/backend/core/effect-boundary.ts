import { errorMessage } from '@tevu/contracts/user-errors';
import { Cause, Data, Effect, Exit, Result } from 'effect';

/**
 * A failure class of one component, which keeps the foreign failure that it wraps and says what that one says:
 *
 *   export class RosterFailed extends wrappingFailure('RosterFailed') {}
 *   const { io, sync, rewrap } = causeHelpers(RosterFailed);
 */
export const wrappingFailure = <const Tag extends string>(tag: Tag) =>
  class extends Data.TaggedError(tag)<{ readonly cause: unknown; readonly message: string }> {
    constructor({ cause }: { readonly cause: unknown }) {
      super({ cause, message: errorMessage(cause, tag) });
    }
  };

type FailureClass<Failure> = new (fields: { readonly cause: unknown }) => Failure;

/** The three ways in which a foreign failure becomes one of the component's own class. */
export const causeHelpers = <Failure>(OwnFailure: FailureClass<Failure>) => {
  const wrap = (cause: unknown): Failure => new OwnFailure({ cause });
  return {
    /** Runs an asynchronous operation. */
    io: <Value>(start: (signal: AbortSignal) => PromiseLike<Value>): Effect.Effect<Value, Failure> =>
      Effect.tryPromise({ try: start, catch: wrap }),
    /** Runs a synchronous function that may throw. */
    sync: <Value>(run: () => Value): Effect.Effect<Value, Failure> => Effect.try({ try: run, catch: wrap }),
    /** Takes over the cause of another component's failure, so that the first foreign one stays one level down. */
    rewrap: <Value, Requirements>(
      effect: Effect.Effect<Value, { readonly cause?: unknown }, Requirements>,
    ): Effect.Effect<Value, Failure, Requirements> => Effect.mapError(effect, ({ cause }) => wrap(cause)),
  };
};

const causeOf = (failure: unknown): unknown =>
  typeof failure === 'object' && failure !== null && 'cause' in failure && failure.cause !== undefined ? failure.cause : failure;

/** Runs an operation for a caller outside of Effect. A typed failure rejects with its cause, any other as it is. */
export const runCauseEffect = async <Value, Failure>(effect: Effect.Effect<Value, Failure>): Promise<Value> => {
  const exit = await Effect.runPromiseExit(effect);
  if (Exit.isSuccess(exit)) return exit.value;
  const typed = Cause.findError(exit.cause);
  throw Result.isSuccess(typed) ? causeOf(typed.success) : Cause.squash(exit.cause);
};
