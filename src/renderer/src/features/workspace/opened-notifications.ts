import { onCleanup, onMount } from 'solid-js';
import { appPort } from '../../ports.ts';
import { useServers } from '../servers/servers-context.tsx';
import { useNavigation } from './navigation-context.tsx';
import { useSpaces } from './spaces-context.tsx';

/** A click on a notification of the desktop leads to the agent that it is about, in whichever space that is. */
export const OpenedNotifications = (): null => {
  const { selectAgent } = useNavigation();
  const { hostSpaces, inSpace, spaceScope } = useSpaces();
  const serverId = useServers().activeServerId()!;
  onMount(() =>
    onCleanup(
      appPort().notifications.onOpened(async ({ agentId, serverId: from }) => {
        // TODO(servers): show the server from which it came first.
        if (from !== serverId) return;
        const spaceId = spaceScope()?.agents?.[agentId];
        if (spaceId !== undefined && !inSpace('agent', agentId)) await hostSpaces()?.select(spaceId);
        selectAgent(agentId);
      }),
    ),
  );
  return null;
};
