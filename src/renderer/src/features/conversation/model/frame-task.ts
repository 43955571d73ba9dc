import { onCleanup } from 'solid-js';

/**
 * How long a window waits that is not drawn: its badges and counts must follow all the same. A visible one gets its frame, if late:
 * rows that came between two frames could move a reader who scrolls right now.
 */
const patience = (): number => (document.hidden ? 250 : 2000);

export interface FrameTask {
  /** Does the work before the next drawing; once, however often it is asked for. */
  readonly request: () => void;
  /** Does the work now, if it was asked for. */
  readonly flush: () => void;
}

export const createFrameTask = (work: () => void): FrameTask => {
  let frame = 0;
  let timer = 0;
  const cancel = (): void => {
    cancelAnimationFrame(frame);
    clearTimeout(timer);
    frame = 0;
  };
  const flush = (): void => {
    if (frame === 0) return;
    cancel();
    work();
  };
  onCleanup(cancel);
  return {
    flush,
    request: () => {
      if (frame !== 0) return;
      frame = requestAnimationFrame(flush);
      timer = window.setTimeout(flush, patience());
    },
  };
};

/** Resolves within the next frame, before it is drawn. */
export const nextFrame = (): Promise<void> =>
  new Promise((resolve) => {
    requestAnimationFrame(() => resolve());
    setTimeout(resolve, patience());
  });
