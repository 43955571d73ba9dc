import type { SidebarSection } from '@tevu/contracts/sidebar-layout';
import { createSignal } from 'solid-js';
import { sidebarPort } from '../../../ports.ts';
import { useAgentEvents } from '../../conversation/agent-events-context.tsx';
import { useServers } from '../../servers/servers-context.tsx';
import { createSpaceRead } from '../../workspace/space-read.ts';
import { useSpaces } from '../../workspace/spaces-context.tsx';

/** The sections that the person has made in the sidebar. */
export const createSidebarSections = () => {
  const [sections, setSections] = createSignal<readonly SidebarSection[]>([]);
  const serverId = useServers().activeServerId()!;
  const read = createSpaceRead(useSpaces(), {
    read: () => sidebarPort().agent.getSidebarLayout(serverId),
    apply: (layout) => setSections(layout.sections),
  });
  useAgentEvents().onAgentEvent('sidebar-layout-changed', ({ layout }) => read.takes(() => setSections(layout.sections)));
  return sections;
};
