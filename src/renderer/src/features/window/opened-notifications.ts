import type { OpenedNotification } from '@tevu/contracts/opened-notification';
import { onCleanup, onMount } from 'solid-js';
import { appPort } from '../../ports.ts';
import { useServers } from '../servers/servers-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useWindowPage } from '../workspace/window-page-context.tsx';
import { usePlatform } from './platform-context.tsx';

/** A click on a desktop notification leads to the chat that it is about. */
export const OpenedNotifications = (): null => {
  const { chatWindow } = usePlatform();
  const { activeServerId } = useServers();
  const { setActiveAgentId } = useAgents();
  const { showAgents } = useWindowPage();
  const open = (notification: OpenedNotification | null): void => {
    // TODO(servers): show the server first that the notification came from.
    if (notification === null || notification.serverId !== activeServerId()) return;
    showAgents();
    setActiveAgentId(notification.agentId);
  };
  onMount(() => {
    if (chatWindow !== null) return;
    onCleanup(appPort().notifications.onOpened(open));
    // The click may have opened the window itself.
    appPort().notifications.takeOpened().then(open, reportError);
  });
  return null;
};
