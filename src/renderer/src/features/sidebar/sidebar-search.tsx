import { SearchIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { lazy, onCleanup, onMount, Show, Suspense } from 'solid-js';
import { MOD_KEY } from '../settings/platform-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import './sidebar-search.css';

const GlobalSearch = lazy(async () => ({ default: (await import('../search/global-search.tsx')).GlobalSearch }));

/** Opens the search through everything, which the keys also open. */
export const SidebarSearch = () => {
  const { t } = useText();
  const { leftPanelCompact } = useLayout();
  const { globalSearchOpen, setGlobalSearchVisibility } = useNavigation();
  onMount(() => {
    const follow = (event: KeyboardEvent): void => {
      const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
      if (key.toLowerCase() !== 'k' || ctrlKey === metaKey || altKey || shiftKey || event.defaultPrevented) return;
      event.preventDefault();
      setGlobalSearchVisibility((isOpen) => !isOpen);
    };
    addEventListener('keydown', follow);
    onCleanup(() => removeEventListener('keydown', follow));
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
      <Show when={globalSearchOpen()}>
        <Suspense>
          <GlobalSearch onClose={() => setGlobalSearchVisibility(false)} />
        </Suspense>
      </Show>
    </>
  );
};
