import { RailButton } from '@tevu/ui/features/window/rail-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For } from 'solid-js';
import { serversPort } from '../../ports.ts';
import { ServerMark } from './server-mark.tsx';
import { serverDisplayName } from './server-name.ts';
import './server-rail.css';
import { useServers } from './servers-context.tsx';

/** The servers down the left edge of the window. */
export const WorkspaceServerRail = () => {
  const text = useText();
  const { servers } = useServers();
  return (
    <nav class="server-rail" aria-label={text.t('server.rail.label')}>
      <For each={servers()}>
        {(server) => (
          <RailButton
            label={serverDisplayName(server, text)}
            current={server.active}
            onClick={() => void serversPort().servers.select(server.id)}
          >
            <ServerMark />
          </RailButton>
        )}
      </For>
    </nav>
  );
};
