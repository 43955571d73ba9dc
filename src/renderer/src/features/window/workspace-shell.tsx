import { Show } from 'solid-js';
import { ServerScopeBoundary } from '../../server-scope.tsx';
import { ZoneBoundary } from '../../zone-boundary.tsx';
import { ServersLoadNotice } from '../servers/server-load-notices.tsx';
import { WorkspaceServerRail } from '../servers/server-rail.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../settings/platform-context.tsx';
import { WorkspaceSidebar } from '../sidebar/workspace-sidebar.tsx';
import { EmptyWorkspace } from './empty-workspace.tsx';
import { WorkspacePageRail } from './page-rail.tsx';
import './workspace-shell.css';

/** The window: rails and sidebar are the desk, and on it lies the sheet with what the person works on. */
export const WorkspaceShell = () => {
  const { chatWindow, setAppFrameElement } = usePlatform();
  const { activeServerId } = useServers();
  const isWorkspace = chatWindow === null;
  return (
    <div class="workspace">
      <Show when={isWorkspace}>
        <WorkspacePageRail />
      </Show>
      <div class="app-frame" classList={{ 'app-frame-chat-window': !isWorkspace }} ref={setAppFrameElement}>
        <ServerScopeBoundary>
          <Show when={isWorkspace}>
            <WorkspaceServerRail />
            <ZoneBoundary zone="sidebar">
              <WorkspaceSidebar />
            </ZoneBoundary>
          </Show>
          <main class="sheet">
            <ZoneBoundary zone="chat" centered>
              <EmptyWorkspace />
            </ZoneBoundary>
          </main>
        </ServerScopeBoundary>
        {/* The first frame already has everything in its place. */}
        <Show when={!activeServerId()}>
          <Show when={isWorkspace}>
            <div class="server-rail" />
            <div class="workspace-sidebar" />
          </Show>
          <main class="sheet">
            <ServersLoadNotice />
          </main>
        </Show>
      </div>
    </div>
  );
};
