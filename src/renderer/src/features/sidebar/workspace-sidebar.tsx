/*
 * Draws the frame of the sidebar, with the name of the active server as its heading. While no
 * server is active the heading is left out, but the frame and its label stay.
 */
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { serverDisplayName } from '../servers/server-name.ts';
import { useServers } from '../servers/servers-context.tsx';
import './workspace-sidebar.css';

/** Who is on the server that the window shows. */
export const WorkspaceSidebar = () => {
  const text = useText();
  const { activeServer } = useServers();
  return (
    <aside class="workspace-sidebar" id="agent-sidebar" aria-label={text.t('sidebar.frame.label')}>
      <header class="sidebar-topbar">
        <Show when={activeServer()}>{(server) => <h1>{serverDisplayName(server(), text)}</h1>}</Show>
      </header>
    </aside>
  );
};
