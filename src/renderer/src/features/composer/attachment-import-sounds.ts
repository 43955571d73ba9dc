import { onCleanup } from 'solid-js';
import { playActionSound } from '../../sounds/action-sounds.ts';

/** An import that is faster needs no sound of its own while it runs. */
const SLOW_MS = 800;

/** What is heard of files on their way into a message, until the calling scope ends. */
export const createImportSounds = () => {
  const waiting = new Map<string, ReturnType<typeof setTimeout>>();
  const cancel = (requestId: string): void => {
    clearTimeout(waiting.get(requestId));
    waiting.delete(requestId);
  };
  onCleanup(() => {
    for (const requestId of [...waiting.keys()]) cancel(requestId);
  });
  return {
    started: (requestId: string): void => {
      cancel(requestId);
      const say = (): void => {
        waiting.delete(requestId);
        playActionSound('loading', { emphasis: 'subtle' });
      };
      waiting.set(requestId, setTimeout(say, SLOW_MS));
    },
    finished: (requestId: string, outcome: 'success' | 'error'): void => {
      cancel(requestId);
      playActionSound(outcome, { emphasis: outcome === 'success' ? 'subtle' : 'normal' });
    },
  };
};
