import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { SettingsSearchRow } from '../tabs/settings-tabs.ts';

const row = (titleKey: MessageKey, descriptionKey?: MessageKey): SettingsSearchRow => ({
  titleKey,
  anchor: titleKey,
  ...(descriptionKey !== undefined && { descriptionKey }),
});

export const GENERAL_ROWS = {
  theme: row('settings.appearance.theme.title'),
  language: row('settings.language.title'),
  interfaceSize: row('settings.interfaceSize.title', 'settings.interfaceSize.description'),
  sendShortcut: row('settings.sendShortcut.title', 'settings.sendShortcut.description'),
  agentSteps: row('settings.showAgentSteps.title', 'settings.showAgentSteps.description'),
  notifications: row('settings.notifications.desktop.title', 'settings.notifications.desktop.description'),
  messagePreview: row('settings.notifications.preview.title', 'settings.notifications.preview.description'),
} as const;
