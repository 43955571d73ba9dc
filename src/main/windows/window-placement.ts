import { type Decoder, decoder, integer, oneOf, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import type { PageWindow } from '@tevu/shell/page-window';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { isMissingFileError, readPreferenceFile, writePreferenceFile } from '../../backend/core/preference-file.ts';

const logger = createTevuLogger('windows');

const WRITE_DELAY_MS = 500;
const FARTHEST = 1_000_000;

const coordinate = integer(-FARTHEST, FARTHEST);
const length = integer(1, FARTHEST);
const placement = record({
  /** The bounds that the window has, or returns to, when it is neither minimised, maximised nor full screen. */
  bounds: record({ x: coordinate, y: coordinate, width: length, height: length }),
  state: oneOf(['normal', 'maximised', 'fullScreen']),
});
export interface Placement extends TypeOf<typeof placement> {}
const decodePlacement: Decoder<Placement> = decoder(placement, 'Invalid window placement.');

/** Remembers where the main window stands. Moving it writes once it rests, never once a step. */
export class WindowPlacement {
  readonly #path: string;
  #current: Placement | null = null;
  #lastWrite: Promise<void> = Promise.resolve();
  #rest: NodeJS.Timeout | undefined;

  constructor(path: string) {
    this.#path = path;
  }

  get current(): Placement | null {
    return this.#current;
  }

  async restore(): Promise<void> {
    try {
      this.#current = await runCauseEffect(readPreferenceFile(this.#path, decodePlacement));
    } catch (failure) {
      if (!isMissingFileError(failure)) logger.warn('Unable to restore the main window position:', failure);
    }
  }

  /** Answers how to stop. */
  follow(window: PageWindow): () => void {
    return window.onBoundsChanged(() => {
      if (window.state === 'minimised') return;
      this.#current = { bounds: window.normalBounds, state: window.state };
      clearTimeout(this.#rest);
      this.#rest = setTimeout(() => void this.#write(), WRITE_DELAY_MS);
    });
  }

  /** Resolves when the file holds the latest placement. */
  async flush(): Promise<void> {
    clearTimeout(this.#rest);
    await this.#write();
  }

  /** One write after the other, so that the latest one wins. */
  #write(): Promise<void> {
    const placed = this.#current;
    if (placed) {
      this.#lastWrite = this.#lastWrite
        .then(() => runCauseEffect(writePreferenceFile(this.#path, { ...placed }, { createDirectory: true })))
        .catch((failure) => logger.warn('Unable to save the main window position:', failure));
    }
    return this.#lastWrite;
  }
}
