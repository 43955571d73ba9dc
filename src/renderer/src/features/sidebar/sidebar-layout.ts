import { emptySidebarLayout, type SidebarLayoutAction, type SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createSignal, on } from 'solid-js';
import { sidebarPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { useAgentEvents } from '../conversation/agent-events-context.tsx';
import { serverSupportsCapability } from '../servers/server-capabilities.ts';
import { useServers } from '../servers/servers-context.tsx';
import { samePlainValue } from '../settings/plain-values.ts';
import { createSpaceRead } from '../workspace/space-read.ts';
import { useSpaces } from '../workspace/spaces-context.tsx';

const defaultSidebarLayout = emptySidebarLayout();

/** How the chats of the shown space are arranged. The host keeps it: every change is a wish, and its answer is what holds. */
export const createSidebarLayout = () => {
  const { t } = useText();
  const spaces = useSpaces();
  const { activeServer } = useServers();
  const serverId = activeServer()!.id;
  const isCurrent = createScopeGuard();
  const port = () => sidebarPort().agent;

  /** `space` is the revision of the window's choice of a space: layouts of two spaces cannot be compared. */
  const [held, setHeld] = createSignal<{ readonly space: number; readonly layout: SidebarLayoutSnapshot } | null>(null, {
    equals: samePlainValue,
  });
  const take = (layout: SidebarLayoutSnapshot, space = spaces.spaceRevision()): void => {
    if (!isCurrent() || space !== spaces.spaceRevision()) return;
    setHeld((known) => (known?.space === space && known.layout.revision > layout.revision ? known : { space, layout }));
  };
  const shown = (): SidebarLayoutSnapshot | null => {
    const known = held();
    return spaces.spaceScope() !== null && known?.space === spaces.spaceRevision() ? known.layout : null;
  };

  const layoutMutable = (): boolean => serverSupportsCapability(activeServer(), 'sidebar-layout');
  const { reload } = createSpaceRead(spaces, {
    read: async () => (layoutMutable() ? port().getSidebarLayout(serverId) : defaultSidebarLayout),
    apply: (layout) => take(layout),
    // The chats show all the same.
    failed: () => take(defaultSidebarLayout),
  });
  const { onAgentEvent, onReconnected } = useAgentEvents();
  // The news do not say of which space they are; an answer is always about the one that the window shows.
  onAgentEvent('sidebar-layout-changed', () => void reload());
  onReconnected(() => void reload());
  createEffect(on(layoutMutable, () => void reload(), { defer: true }));

  return {
    /** The plain one until the host has answered. */
    sidebarLayout: () => shown() ?? defaultSidebarLayout,
    /** The sections of the shown space are known. */
    sidebarLayoutSettled: () => shown() !== null,
    /** For layouts that come with another answer, such as that of a new agent. */
    takeSidebarLayout: (layout: SidebarLayoutSnapshot) => take(layout),
    layoutMutable,
    /** Fails with what the person can be told. */
    applySidebarLayoutAction: async (action: SidebarLayoutAction): Promise<SidebarLayoutSnapshot> => {
      if (!layoutMutable()) throw new Error(t('sidebar.section.layoutUnsupported'));
      const space = spaces.spaceRevision();
      const layout = await port().mutateSidebarLayout(action, serverId);
      take(layout, space);
      return layout;
    },
  };
};
