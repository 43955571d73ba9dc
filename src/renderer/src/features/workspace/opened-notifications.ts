import type { OpenedNotification } from '@tevu/contracts/opened-notification';
import { onCleanup, onMount } from 'solid-js';
import { appPort } from '../../ports.ts';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { useNavigation } from './navigation-context.tsx';
import { useSpaces } from './spaces-context.tsx';

/** A click on a notification of the desktop leads to the agent that it is about, in whichever space that is. */
export const OpenedNotifications = (): null => {
  const { selectAgent } = useNavigation();
  const { hostSpaces, inSpace, spaceScope } = useSpaces();
  const { chatWindow } = usePlatform();
  const serverId = useServers().activeServerId()!;
  const open = async ({ agentId, serverId: from }: OpenedNotification): Promise<void> => {
    // TODO(servers): show the server from which it came first.
    if (from !== serverId) return;
    const spaceId = spaceScope()?.agents?.[agentId];
    if (spaceId !== undefined && !inSpace('agent', agentId)) await hostSpaces()?.select(spaceId);
    selectAgent(agentId);
  };
  onMount(() => {
    if (chatWindow !== null) return;
    onCleanup(appPort().notifications.onOpened(open));
    // The click may have opened the window itself.
    appPort()
      .notifications.takeOpened()
      .then((opened) => opened && open(opened))
      .catch(reportError);
  });
  return null;
};
