/*
 * Stacks the top bar, the search, the navigation and the switcher of the spaces in one column,
 * whose width and compact state come from the layout context.
 */
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { SidebarNav } from '../../sidebar/sidebar-nav.tsx';
import { SidebarSearch } from '../../sidebar/sidebar-search.tsx';
import { useLayout } from '../layout-context.tsx';
import { SidebarSpaces } from '../spaces/sidebar-spaces.tsx';
import { useSpaces } from '../spaces-context.tsx';
import { SidebarTopbar } from './sidebar-topbar.tsx';
import './workspace-sidebar.css';

/** The column of chats: where the person is, everybody who is there, and the other spaces. */
export const WorkspaceSidebar = () => {
  const { t } = useText();
  const { leftPanelWidth, leftPanelCompact } = useLayout();
  // Null until the controller of the spaces is ready, so the switcher is left out until then.
  const { hostSpaces } = useSpaces();
  // Buttons elsewhere name this id in aria-controls, so it must stay the same. The tabIndex lets
  // code focus the column without making it a Tab stop.
  return (
    <aside
      class="workspace-sidebar"
      id="agent-sidebar"
      tabIndex={-1}
      aria-label={t('sidebar.frame.label')}
      data-compact={leftPanelCompact() ? '' : undefined}
      style={{ width: `${leftPanelWidth()}px` }}
    >
      <SidebarTopbar />
      <SidebarSearch />
      <SidebarNav />
      <Show when={hostSpaces()}>{(controller) => <SidebarSpaces controller={controller()} compact={leftPanelCompact()} />}</Show>
    </aside>
  );
};
