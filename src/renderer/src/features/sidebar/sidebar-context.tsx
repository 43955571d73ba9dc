import { createSignal } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { createSectionEditor } from './section-editor.ts';
import { createSidebarLayout } from './sidebar-layout.ts';
import { createSidebarPreferences } from './sidebar-preferences.ts';

/** How the chats of the shown space stand in the sidebar: what the host keeps for everybody, and what this person chose. */
const sidebar = createSimpleContext({
  name: 'Sidebar',
  init: () => {
    const layout = createSidebarLayout();
    const [reorderAnnouncement, announce] = createSignal('');
    return {
      ...layout,
      ...createSidebarPreferences(useServers().activeServerId()!),
      ...createSectionEditor({
        layout: layout.sidebarLayout,
        mutate: layout.applySidebarLayoutAction,
        onExpand: useLayout().expandSidebar,
      }),
      /** For those who cannot see that something moved. */
      reorderAnnouncement,
      announce: (text: string): void => {
        announce(text);
      },
    };
  },
});
export const SidebarProvider = sidebar.provider;
export const useSidebar = sidebar.use;
export type Sidebar = ReturnType<typeof useSidebar>;
