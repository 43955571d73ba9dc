import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, Match, on, onCleanup, onMount, Show, Switch } from 'solid-js';
import { ServerScope } from '../../server-scope.tsx';
import { ZoneBoundary } from '../../zone-boundary.tsx';
import { WorkspaceAgentSetup } from '../agents/workspace-agent-setup.tsx';
import { ServersLoadNotice } from '../servers/server-load-notices.tsx';
import { WorkspaceServerRail } from '../servers/server-rail.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../settings/platform-context.tsx';
import { useAgents } from './agents-context.tsx';
import { installFrameScrollGuard } from './frame-scroll-guard.ts';
import { useLayout } from './layout-context.tsx';
import { WorkspaceLeftPanelResizer } from './left-panel-resizer.tsx';
import { SplitArea } from './panes/split-area.tsx';
import { WorkspacePageRail } from './rail/page-rail.tsx';
import { WorkspaceSidebar } from './sidebar/workspace-sidebar.tsx';
import { SpacesEmpty } from './spaces/spaces-empty.tsx';
import { useSpaces } from './spaces-context.tsx';
import './workspace-shell.css';

/** The sheet while no chat is open. In a small window the chats themselves come into view. */
const NoChat = () => {
  const { t } = useText();
  const { setDrawerOpen } = useLayout();
  onMount(() => setDrawerOpen(true));
  return (
    <main class="sheet sheet-hint">
      <p>{t('settings.agentSelect.placeholder')}</p>
    </main>
  );
};

/** What lies on the desk. */
const WorkspaceMiddle = () => {
  const { chatWindow } = usePlatform();
  const { hostSpaces } = useSpaces();
  const { agentListSettled, agentSetup, panes } = useAgents();
  const isWithoutSpace = createMemo(() => hostSpaces()?.spaces().length === 0);
  return (
    <Switch fallback={<main class="sheet" />}>
      <Match when={isWithoutSpace()}>
        <main class="sheet">
          <SpacesEmpty canManage={hostSpaces()!.canManage()} />
        </main>
      </Match>
      <Match when={agentSetup()}>
        <main class="sheet">
          <WorkspaceAgentSetup />
        </main>
      </Match>
      <Match when={panes.layout()}>{(layout) => <SplitArea layout={layout()} />}</Match>
      <Match when={agentListSettled() && chatWindow === null}>
        <NoChat />
      </Match>
    </Switch>
  );
};

/** The window: rails and sidebar are the desk, and on it lie the sheets with what the person works on. */
export const WorkspaceShell = () => {
  const { chatWindow, setAppFrameElement } = usePlatform();
  const { activeServerId } = useServers();
  const { serverRailVisible, isDrawerOpen, setDrawerOpen } = useLayout();
  const isWorkspace = chatWindow === null;
  let workspace!: HTMLDivElement;

  onMount(() => onCleanup(installFrameScrollGuard()));
  createEffect(
    on(
      isDrawerOpen,
      (isOpen) =>
        workspace.querySelector<HTMLElement>(isOpen ? '#agent-sidebar' : '.split-pane-focused')?.focus({ preventScroll: true }),
      { defer: true },
    ),
  );
  const closeDrawer = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.defaultPrevented || !isDrawerOpen()) return;
    event.preventDefault();
    setDrawerOpen(false);
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape reaches it from whatever has the focus
    <div ref={workspace} class="workspace" data-drawer={isDrawerOpen() ? '' : undefined} onKeyDown={closeDrawer}>
      <Show when={isWorkspace}>
        <WorkspacePageRail />
      </Show>
      <div class="app-frame" classList={{ 'app-frame-chat-window': !isWorkspace }} ref={setAppFrameElement}>
        <ServerScope>
          <Show when={isWorkspace}>
            <Show when={serverRailVisible()}>
              <WorkspaceServerRail />
            </Show>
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
        </ServerScope>
        {/* The first frame already has everything in its place. */}
        <Show when={!activeServerId()}>
          <Show when={isWorkspace}>
            <div class="server-rail" />
            <div class="workspace-sidebar" />
          </Show>
          <div class="app-middle">
            <main class="sheet">
              <ServersLoadNotice />
            </main>
          </div>
        </Show>
      </div>
      <Show when={isDrawerOpen()}>
        <div class="drawer-backdrop" onPointerDown={() => setDrawerOpen(false)} />
      </Show>
    </div>
  );
};
