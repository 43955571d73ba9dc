import { createEffect, on, onCleanup, onMount, Show } from 'solid-js';
import { ServerScope } from '../../server-scope.tsx';
import { ServersLoadNotice } from '../servers/server-load-notices.tsx';
import { WorkspaceServerRail } from '../servers/server-rail.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { installFrameScrollGuard } from './frame-scroll-guard.ts';
import { useLayout } from './layout-context.tsx';
import { OpenChat } from './open-chat.tsx';
import { WorkspaceOverlays } from './overlays/workspace-overlays.tsx';
import { WindowPageView } from './pages/window-page-view.tsx';
import { windowPages } from './pages/window-pages.ts';
import { WorkspacePageRail } from './rail/page-rail.tsx';
import { useWindowPage } from './window-page-context.tsx';
import './workspace-shell.css';

/** The window: rails and sidebar are the desk, and on it lie the sheets with what the person works on. */
export const WorkspaceShell = () => {
  const { appFrame, chatWindow, setAppFrameElement } = usePlatform();
  const { activeServerId } = useServers();
  const { page } = useWindowPage();
  const { serverRailVisible, isDrawerOpen, setDrawerOpen } = useLayout();
  const isWorkspace = chatWindow === null;
  let workspace!: HTMLDivElement;

  onMount(() => onCleanup(installFrameScrollGuard()));
  // The frame is drawn; the chat is on its way before anybody asks for it.
  onMount(() => requestAnimationFrame(() => void OpenChat.preload()));
  const focusFirst = (...places: readonly string[]): void => {
    const elements = places.map((place) => workspace.querySelector<HTMLElement>(place));
    elements.find((element) => element !== null)?.focus({ preventScroll: true });
  };
  createEffect(
    on(
      isDrawerOpen,
      (isOpen) => {
        if (isOpen) {
          // The filters above the chats are tabs too.
          const entries = ['[data-item]', '[role="tab"]'].map((entry) => `.workspace-sidebar ${entry}[tabindex="0"]`);
          focusFirst(...entries, '.workspace-sidebar');
        }
        // Whoever chose something is there already.
        else if (!document.activeElement?.closest('.app-middle')) {
          focusFirst('.split-pane-focused [data-shows-chats]', '[data-shows-chats]', '.split-pane-focused');
        }
      },
      { defer: true },
    ),
  );
  const closeDrawer = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || event.defaultPrevented || !isDrawerOpen()) return;
    event.preventDefault();
    setDrawerOpen(false);
  };
  /** While the drawer is open the sheet is inert, so a click on it reaches the frame. */
  const closeBeside = ({ target }: MouseEvent): void => void (target === appFrame() && setDrawerOpen(false));

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: Escape reaches it from whatever has the focus
    <div
      ref={workspace}
      class="workspace"
      data-page={page()}
      data-drawer={isDrawerOpen() ? '' : undefined}
      onKeyDown={closeDrawer}
      onClick={closeBeside}
    >
      <Show when={isWorkspace}>
        <WorkspacePageRail />
      </Show>
      <div class="app-frame" classList={{ 'app-frame-chat-window': !isWorkspace }} ref={setAppFrameElement}>
        <ServerScope>
          <Show when={isWorkspace && serverRailVisible() && !windowPages.find(({ id }) => id === page())?.isWide}>
            <WorkspaceServerRail />
          </Show>
          <WindowPageView />
          <WorkspaceOverlays />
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
    </div>
  );
};
