import { Effect, Exit, Fiber } from 'effect';

/** Work that goes on when whoever asked for it leaves, and ends with its owner. */
export class BackgroundWork {
  readonly #running = new Set<Fiber.Fiber<unknown, unknown>>();
  #isClosed = false;

  run<Value, Failure>(work: Effect.Effect<Value, Failure>): Fiber.Fiber<Value, Failure> {
    const fiber = Effect.runFork(this.#isClosed ? Effect.interrupt : work);
    this.#running.add(fiber);
    fiber.addObserver(() => this.#running.delete(fiber));
    return fiber;
  }

  /** Runs the work to its end even when the caller leaves. */
  complete<Value, Failure>(work: Effect.Effect<Value, Failure>): Effect.Effect<Value, Failure> {
    return Effect.suspend(() => Effect.flatten(Fiber.await(this.run(work))));
  }

  /** Interrupts everything and waits until it has cleaned up. Nothing begins any more until it is opened again. */
  readonly close: Effect.Effect<void> = Effect.suspend(() => {
    this.#isClosed = true;
    return Fiber.interruptAll([...this.#running]);
  });

  open(): void {
    this.#isClosed = false;
  }
}

/** One run at a time: everybody who asks meanwhile waits for the same outcome. */
export class SharedRun<Value, Failure> {
  readonly #background: BackgroundWork;
  #running: Fiber.Fiber<Value, Failure> | null = null;

  constructor(background: BackgroundWork) {
    this.#background = background;
  }

  get isRunning(): boolean {
    return this.#running !== null;
  }

  /** Waits for the run that is under way, if there is one. */
  readonly settled: Effect.Effect<void> = Effect.suspend(() =>
    this.#running ? Effect.asVoid(Fiber.await(this.#running)) : Effect.void,
  );

  /** Answers null when the owner ended meanwhile. */
  join(work: Effect.Effect<Value, Failure>): Effect.Effect<Value | null, Failure> {
    return Effect.suspend(() => {
      const fiber = this.#running ?? this.#begin(work);
      return Effect.flatMap(Fiber.await(fiber), (exit) => (Exit.hasInterrupts(exit) ? Effect.succeed(null) : exit));
    });
  }

  #begin(work: Effect.Effect<Value, Failure>): Fiber.Fiber<Value, Failure> {
    const fiber = this.#background.run(work);
    this.#running = fiber;
    fiber.addObserver(() => {
      this.#running = null;
    });
    return fiber;
  }
}
