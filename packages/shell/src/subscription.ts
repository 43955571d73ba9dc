/** Registers a listener and returns the function that removes it again. */
export type Subscribe<T> = (listener: (value: T) => void) => () => void;

/** One kind of event: its owner tells, everybody else gets `subscribe`. */
export class Subscription<T> {
  readonly #listeners = new Set<{ readonly call: (value: T) => void }>();

  readonly subscribe: Subscribe<T> = (listener) => {
    const entry = { call: listener };
    this.#listeners.add(entry);
    return () => this.#listeners.delete(entry);
  };

  /** A listener that fails is reported as an uncaught error and keeps nobody else from hearing. */
  tell(value: T): void {
    for (const { call } of [...this.#listeners]) {
      try {
        call(value);
      } catch (failure) {
        queueMicrotask(() => {
          throw failure;
        });
      }
    }
  }
}
