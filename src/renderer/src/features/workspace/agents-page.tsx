import { Show } from 'solid-js';
import { ZoneBoundary } from '../../zone-boundary.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useLayout } from './layout-context.tsx';
import { WorkspaceLeftPanelResizer } from './left-panel-resizer.tsx';
import { WorkspaceSidebar } from './sidebar/workspace-sidebar.tsx';
import { WorkspaceMiddle } from './workspace-middle.tsx';

/** The chats: who there is in the column, and the open ones on their sheets. */
export const AgentsPage = () => {
  const { chatWindow } = usePlatform();
  const { isDrawerOpen } = useLayout();
  return (
    <>
      <Show when={chatWindow === null}>
        <ZoneBoundary zone="sidebar">
          <WorkspaceSidebar />
        </ZoneBoundary>
        <WorkspaceLeftPanelResizer />
      </Show>
      <div class="app-middle" inert={isDrawerOpen()}>
        <ZoneBoundary zone="chat" centered>
          <WorkspaceMiddle />
        </ZoneBoundary>
      </div>
    </>
  );
};
