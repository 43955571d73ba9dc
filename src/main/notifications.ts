import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { OpenedNotification } from '@tevu/contracts/opened-notification';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { createFormat } from '@tevu/i18n/format';
import { sourceText } from '@tevu/i18n/source-text';
import type { ShownNotification } from '@tevu/shell/notifications';
import {
  agentEventCanNotify,
  notificationForAgentEvent,
  notificationForUsageLimit,
  notificationRequestKey,
} from '@tevu/team-client/agent-notifications';
import { createTevuLogger } from '../backend/core/logger.ts';
import { redactText } from '../backend/core/logging/redaction.ts';
import type { Application } from './application.ts';

const logger = createTevuLogger('notifications');

/** So many requests are remembered; the notifications of older ones stay on the screen. */
const REQUEST_LIMIT = 50;

export interface DesktopNotifications {
  readonly notifyAgentEvent: (event: AgentEvent) => void;
  /** Fails when the system does not show it. */
  readonly test: () => Promise<void>;
  /** Whether the pages play a sound of their own for agent events. */
  readonly setEventSoundPlays: (plays: boolean) => void;
  /** The notification whose click opened the window, once. */
  readonly takeOpened: () => OpenedNotification | null;
}

/** Tells the person through the desktop what their agents need or have done while they look elsewhere. */
export const createDesktopNotifications = ({ desktop, events, services }: Application): DesktopNotifications => {
  /** By request: its notification, or null while that is on its way. An answer takes the entry away. */
  const requests = new Map<string, ShownNotification | null>();
  let eventSoundPlays = false;
  let untaken: OpenedNotification | null = null;

  const isInFront = async (): Promise<boolean> => {
    const { shell } = await desktop;
    // One that is just closing has no focus.
    const answers = await Promise.all(shell.windows.all.map((window) => window.hasFocus().catch(() => false)));
    return answers.includes(true);
  };
  const open = async (target: OpenedNotification): Promise<void> => {
    const { mainWindow } = await desktop;
    // A page that is only about to load asks for it by itself.
    if (mainWindow.current) events.send('notifications', 'opened', target);
    else untaken = target;
    await mainWindow.present();
  };

  const contentOf = (event: AgentEvent) => {
    const { agents, conversations, preferences } = services;
    const { locale, translate } = preferences.language;
    // TODO(servers): the level that the person chose for this server.
    const options = { agents: agents.store.list(), level: 'all', translate } as const;
    if (event.type === 'usage-limit-reached')
      return notificationForUsageLimit({ ...options, event, format: createFormat(locale) });
    const isAnswer = event.type === 'turn-completed' && event.status === 'completed';
    const reply = isAnswer ? conversations.queries.turnAnswer(event.agentId, event.threadId, event.turnId) : null;
    const preview = preferences.notifications.get().messagePreview ? { reply, redact: redactText } : null;
    // TODO(channels): the channel to which the thread belongs.
    return notificationForAgentEvent({ ...options, event, preview });
  };

  const withdraw = (key: string): void => {
    const shown = requests.get(key);
    requests.delete(key);
    shown?.close().catch((failure: unknown) => logger.warn('A notification could not be withdrawn.', failure));
  };
  const show = async (event: AgentEvent, key: string | null): Promise<void> => {
    const content = contentOf(event);
    if (!content || (await isInFront())) return;
    const { shell } = await desktop;
    const { title, body, ...target } = content;
    const notification = await shell.notifications.show({
      title,
      body,
      isSilent: eventSoundPlays,
      staysOpen: key !== null,
    });
    notification.onClicked(() => {
      open({ serverId: LOCAL_SERVER_ID, ...target }).catch((failure) => logger.warn('The window did not open.', failure));
    });
    if (key === null) return;
    // It was answered before the system had taken it.
    if (!requests.has(key)) return void (await notification.close());
    requests.set(key, notification);
    notification.onClosed(() => requests.get(key) === notification && requests.delete(key));
    for (const oldest of [...requests.keys()].slice(0, -REQUEST_LIMIT)) requests.delete(oldest);
  };

  return {
    notifyAgentEvent: (event) => {
      const key = notificationRequestKey(LOCAL_SERVER_ID, event);
      const isRequest = agentEventCanNotify(event);
      if (!isRequest && event.type !== 'usage-limit-reached') {
        if (key !== null) withdraw(key);
        return;
      }
      if (!services.preferences.notifications.get().desktopNotifications || (key !== null && requests.has(key))) return;
      if (key !== null) requests.set(key, null);
      show(event, key)
        .catch((failure: unknown) => logger.warn('The desktop did not show a notification.', failure))
        .finally(() => key !== null && requests.get(key) === null && requests.delete(key));
    },
    test: async () => {
      const { shell } = await desktop;
      try {
        await shell.notifications.show({ title: 'Tevu', body: services.preferences.language.translate('notification.test') });
      } catch (failure) {
        logger.warn('The system did not show the test notification.', failure);
        throw new Error(sourceText('error.app.notificationNotShown'), { cause: failure });
      }
    },
    takeOpened: () => {
      const taken = untaken;
      untaken = null;
      return taken;
    },
    setEventSoundPlays: (plays) => {
      eventSoundPlays = plays;
    },
  };
};
