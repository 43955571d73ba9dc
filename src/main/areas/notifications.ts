import type { AgentEvent } from '@tevu/contracts/agent-events';
import { agentProviderName } from '@tevu/contracts/agent-providers';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { latestTurnAnswer } from '@tevu/contracts/turn-answer';
import { createFormat } from '@tevu/i18n/format';
import { sourceText } from '@tevu/i18n/source-text';
import type { ShownNotification } from '@tevu/shell/notifications';
import { openPath } from '@tevu/shell/system-opener';
import { createTevuLogger, redactText } from '../../backend/core/logger.ts';
import type { Application, Builders, Desktop } from '../application.ts';
import { AgentNotifications } from '../desktop/agent-notifications.ts';
import { inspectDoNotDisturb } from '../desktop/do-not-disturb.ts';

const logger = createTevuLogger('notifications');

declare module '../application.ts' {
  interface Services {
    readonly agentNotifications: AgentNotifications;
  }
}

/** How many of the newest messages are looked through for the answer of a turn. */
const ANSWER_LOOKUP = 20;

/** A notification with the application's icon. A click on it brings the window back. */
const showNotification = async (
  { iconPath, mainWindow, shell }: Desktop,
  { title, body, isSilent }: { readonly title: string; readonly body: string; readonly isSilent?: boolean },
): Promise<ShownNotification> => {
  const { default: sharp } = await import('sharp');
  const icon = await sharp(iconPath, { density: 300 }).resize(128, 128).png().toBuffer();
  const shown = await shell.notifications.show({ title, body, icon, isSilent });
  shown.onClicked(() => void mainWindow.present().catch((failure) => logger.warn('The main window did not open.', failure)));
  return shown;
};

const createAgentNotifications = ({ desktop, events, services }: Application): AgentNotifications => {
  const { language, notifications } = services.preferences;
  let opened: Desktop | null = null;
  void desktop.then((ready) => {
    opened = ready;
  });
  const notificationsOfAgents = new AgentNotifications({
    show: async (notification) => showNotification(await desktop, notification),
    preference: () => notifications.get(),
    server: (serverId) => services.servers.list().find(({ id }) => id === serverId),
    agents: () => services.agents.store.list(),
    turnAnswer: (agentId, threadId, turnId) => {
      const { messages } = services.conversations.queries.readConversationPage(
        agentId,
        threadId,
        { type: 'latest' },
        ANSWER_LOOKUP,
      );
      return latestTurnAnswer(messages, turnId)?.text ?? null;
    },
    isFocused: () => opened?.shell.windows.focused != null,
    redact: redactText,
    translate: language.translate,
    providerName: agentProviderName,
    formatReset: (time) => {
      const isToday = new Date(time).toDateString() === new Date().toDateString();
      return createFormat(language.locale).date(time, {
        hour: 'numeric',
        minute: '2-digit',
        ...(isToday ? {} : { weekday: 'short' }),
      });
    },
    onOpened: (notification) => {
      if (opened?.mainWindow.current) events.send('notifications', 'opened', notification);
      else notificationsOfAgents.untaken = notification;
    },
  });
  return notificationsOfAgents;
};

export const builders = { agentNotifications: createAgentNotifications } satisfies Builders;

/** The pages of the systems on which a person decides what may notify them. Linux desktops share none. */
const SETTINGS_PAGES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'x-apple.systempreferences:com.apple.Notifications-Settings.extension',
  win32: 'ms-settings:notifications',
};

export const register = (application: Application): void => {
  const { desktop, door, services } = application;
  const { language, notifications } = services.preferences;
  // TODO(servers): the events of joined servers, with their agents. TODO(customize), TODO(workflows), TODO(machine): their notices.
  services.agentEvents.subscribe((event: AgentEvent) => {
    services.agentNotifications
      .notify(LOCAL_SERVER_ID, event)
      .catch((failure) => logger.warn('An event of an agent made no notification.', failure));
  });

  door.register('notifications', {
    getPreference: () => notifications.get(),
    setPreference: (preference) => notifications.set(preference),
    test: async () => {
      const ready = await desktop;
      if (ready.shell.unsupported.has('notifications')) throw new Error(sourceText('error.app.notificationsUnsupported'));
      try {
        await showNotification(ready, { title: 'Tevu', body: language.translate('notification.test') });
      } catch (failure) {
        logger.warn('The system did not show the test notification.', failure);
        throw new Error(sourceText('error.app.notificationNotShown'));
      }
    },
    getDoNotDisturb: () => inspectDoNotDisturb(),
    openSettings: async () => {
      const page = SETTINGS_PAGES[process.platform];
      if (page === undefined) throw new Error(sourceText('error.app.notificationSettingsMissing'));
      await openPath(page);
    },
    takeOpened: () => {
      const { untaken } = services.agentNotifications;
      services.agentNotifications.untaken = null;
      return untaken;
    },
    setEventSoundPlays: (plays) => {
      services.agentNotifications.eventSoundPlays = plays;
    },
  });
};
