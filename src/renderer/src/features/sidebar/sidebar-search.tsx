/*
 * Draws the search control of the sidebar in one of two forms, which share one handler that makes
 * the global search visible. While the left panel is compact it is an icon button with a label,
 * otherwise a wide button with a word and a shortcut.
 */
import { SearchIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { MOD_KEY } from '../window/platform-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import './sidebar-search.css';

/** Opens the search through everything. */
export const SidebarSearch = () => {
  const { t } = useText();
  const { leftPanelCompact } = useLayout();
  const { setGlobalSearchVisibility } = useNavigation();
  const open = () => setGlobalSearchVisibility(true);
  // The hint reads ⌘K on a Mac and Ctrl K elsewhere. It is hidden from screen readers, and no key
  // is bound here.
  return (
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
  );
};
