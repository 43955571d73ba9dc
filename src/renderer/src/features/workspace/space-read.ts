import { createEffect, on, onCleanup } from 'solid-js';
import type { Spaces } from './spaces-context.tsx';

interface SpaceReadOptions<Answer> {
  readonly read: () => Promise<Answer>;
  readonly apply: (answer: Answer) => void;
  readonly failed?: (failure: unknown) => void;
}

export interface SpaceRead {
  readonly reload: () => Promise<void>;
  /** For news of the same thing, such as an event: it is newer than every read that began before it. */
  readonly takes: (change: () => void) => void;
}

/**
 * Holds something that belongs to the shown space: read as soon as the space is certain, and anew after every switch. What comes
 * between two spaces, or too late, changes nothing.
 */
export const createSpaceRead = <Answer>(
  { spaceScope, spaceRevision }: Pick<Spaces, 'spaceScope' | 'spaceRevision'>,
  { read, apply, failed }: SpaceReadOptions<Answer>,
): SpaceRead => {
  let latest = 0;
  const next = (): number => {
    latest += 1;
    return latest;
  };
  const reload = async (): Promise<void> => {
    const mine = next();
    if (spaceScope() === null) return;
    try {
      const answer = await read();
      if (mine === latest) apply(answer);
    } catch (failure) {
      if (mine === latest) failed?.(failure);
    }
  };
  createEffect(on(spaceRevision, () => void reload()));
  onCleanup(next);
  return {
    reload,
    takes: (change) => {
      if (spaceScope() === null) return;
      next();
      change();
    },
  };
};
