import { onCleanup } from 'solid-js';

/** True for as long as the scope lives in which this was called. Ask after every wait: a late answer must change nothing. */
export const createScopeGuard = (): (() => boolean) => {
  let isMounted = true;
  onCleanup(() => {
    isMounted = false;
  });
  return () => isMounted;
};
