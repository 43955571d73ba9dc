import { createTevuLogger } from '../../core/logger.ts';

const logger = createTevuLogger('turns');

type Step = () => void | Promise<void>;

/**
 * Handles what happens on a thread strictly one after another. A step that does not wait runs at once; behind one that does,
 * the others of its thread queue up.
 */
export class ThreadOrder {
  readonly #waiting = new Map<string, Step[]>();

  run(threadId: string, step: Step): void {
    const waiting = this.#waiting.get(threadId);
    if (waiting !== undefined) {
      waiting.push(step);
      return;
    }
    const pending = attempt(step);
    if (pending === undefined) return;
    const behind: Step[] = [];
    this.#waiting.set(threadId, behind);
    void this.#follow(threadId, pending, behind);
  }

  async #follow(threadId: string, first: Promise<void>, behind: Step[]): Promise<void> {
    await first;
    for (let next = behind.shift(); next !== undefined; next = behind.shift()) await attempt(next);
    this.#waiting.delete(threadId);
  }
}

/** A step that fails must not hold up those behind it. */
const attempt = (step: Step): Promise<void> | undefined => {
  const report = (failure: unknown) => logger.error('News of a turn could not be handled.', failure);
  try {
    return step()?.catch(report);
  } catch (failure) {
    report(failure);
    return undefined;
  }
};
