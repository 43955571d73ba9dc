import { createEffect, lazy, onCleanup, onMount } from 'solid-js';
import { useNavigation } from '../workspace/navigation-context.tsx';
import type { Surface } from '../workspace/overlays/surfaces.ts';

const GlobalSearch = lazy(async () => ({ default: (await import('./global-search.tsx')).GlobalSearch }));

export default {
  id: 'global-search',
  order: 80,
  isForMainWindow: true,
  /**
   * People type on without waiting for the search, and what they type must never end up in a message: so the search is there before
   * anybody asks for it, and takes the next key.
   */
  useOpen: () => {
    const { globalSearchOpen, setGlobalSearchVisibility } = useNavigation();
    createEffect(() => {
      if (globalSearchOpen() && document.activeElement instanceof HTMLElement) document.activeElement.blur();
    });
    onMount(() => {
      const follow = (event: KeyboardEvent): void => {
        const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
        if (key.toLowerCase() !== 'k' || ctrlKey === metaKey || altKey || shiftKey || event.defaultPrevented) return;
        event.preventDefault();
        setGlobalSearchVisibility((isOpen) => !isOpen);
      };
      addEventListener('keydown', follow);
      const loading = requestIdleCallback(() => void GlobalSearch.preload());
      onCleanup(() => {
        removeEventListener('keydown', follow);
        cancelIdleCallback(loading);
      });
    });
    return globalSearchOpen;
  },
  content: GlobalSearch,
} satisfies Surface;
