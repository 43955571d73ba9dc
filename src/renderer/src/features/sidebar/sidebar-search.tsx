import { SearchIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createSignal, onCleanup, onMount, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { MOD_KEY } from '../window/platform-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import './sidebar-search.css';

/**
 * Opens the search through everything, which the keys also open. People type on without waiting for it, and what they type must
 * never end up in a message: so the search is there before anybody asks for it, and takes the next key.
 */
export const SidebarSearch = () => {
  const { t } = useText();
  const { leftPanelCompact } = useLayout();
  const { globalSearchOpen, setGlobalSearchVisibility } = useNavigation();
  const [search, setSearch] = createSignal<typeof import('../search/global-search.tsx')>();
  const load = async (): Promise<void> => void setSearch(await import('../search/global-search.tsx'));
  createEffect(() => {
    if (!globalSearchOpen() || search()) return;
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    void load();
  });
  onMount(() => {
    const follow = (event: KeyboardEvent): void => {
      const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
      if (key.toLowerCase() !== 'k' || ctrlKey === metaKey || altKey || shiftKey || event.defaultPrevented) return;
      event.preventDefault();
      setGlobalSearchVisibility((isOpen) => !isOpen);
    };
    addEventListener('keydown', follow);
    const loading = requestIdleCallback(load);
    onCleanup(() => {
      removeEventListener('keydown', follow);
      cancelIdleCallback(loading);
    });
  });
  const open = () => setGlobalSearchVisibility(true);
  return (
    <>
      <Show
        when={!leftPanelCompact()}
        fallback={
          <IconButton
            class="sidebar-compact-search"
            label={t('conversation.globalSearch.title')}
            placement="right"
            aria-haspopup="dialog"
            onClick={open}
          >
            <SearchIcon />
          </IconButton>
        }
      >
        <button type="button" class="sidebar-search-trigger" aria-haspopup="dialog" onClick={open}>
          <SearchIcon />
          <span>{t('common.search')}</span>
          <span aria-hidden="true">{`${MOD_KEY}${MOD_KEY === '⌘' ? '' : ' '}K`}</span>
        </button>
      </Show>
      <Show when={globalSearchOpen() && search()}>
        {(loaded) => <Dynamic component={loaded().GlobalSearch} onClose={() => setGlobalSearchVisibility(false)} />}
      </Show>
    </>
  );
};
