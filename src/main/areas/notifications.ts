import type { Application, Builders } from '../application.ts';
import { inspectDoNotDisturb, openNotificationSettings } from '../desktop/system-notifications.ts';
import { createDesktopNotifications, type DesktopNotifications } from '../notifications.ts';

declare module '../application.ts' {
  interface Services {
    readonly notifications: DesktopNotifications;
  }
}

export const builders = { notifications: createDesktopNotifications } satisfies Builders;

export const register = ({ door, services }: Application): void => {
  const { agentEvents, notifications, preferences } = services;
  agentEvents.subscribe(notifications.notifyAgentEvent);
  door.register('notifications', {
    getPreference: () => preferences.notifications.get(),
    setPreference: (preference) => preferences.notifications.set(preference),
    getDoNotDisturb: () => inspectDoNotDisturb(),
    openSettings: () => openNotificationSettings(),
    takeOpened: () => notifications.takeOpened(),
    test: () => notifications.test(),
    setEventSoundPlays: (plays) => notifications.setEventSoundPlays(plays),
  });
};
