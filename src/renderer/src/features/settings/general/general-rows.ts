/*
 * Names the texts of the rows in the general settings by message key, so that they are translated
 * where they are shown. The components pick their row from here by name, and the tab hands on the
 * whole collection as its rows.
 */
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { SettingsSearchRow } from '../tabs/settings-tabs.ts';

/**
 * The title key doubles as the anchor, so two rows must not share a title. Without a description
 * the field is absent, not undefined: spreading false adds nothing.
 */
const row = (titleKey: MessageKey, descriptionKey?: MessageKey): SettingsSearchRow => ({
  titleKey,
  anchor: titleKey,
  ...(descriptionKey !== undefined && { descriptionKey }),
});

/**
 * An entry added here joins the rows of the tab without further work, in this order.
 */
export const GENERAL_ROWS = {
  theme: row('settings.appearance.theme.title'),
  language: row('settings.language.title'),
  interfaceSize: row('settings.interfaceSize.title', 'settings.interfaceSize.description'),
  sendShortcut: row('settings.sendShortcut.title', 'settings.sendShortcut.description'),
  keepRunning: row('settings.appBehavior.keepRunning.title', 'settings.appBehavior.keepRunning.description'),
  launchAtLogin: row('settings.appBehavior.launchAtLogin.title'),
  keepAwake: row('settings.appBehavior.keepAwake.title', 'settings.appBehavior.keepAwake.description'),
  keepAwakeOnBattery: row('settings.appBehavior.keepAwakeOnBattery.title'),
  diagnostics: row('settings.diagnostics.title', 'settings.diagnostics.description'),
  quit: row('settings.appBehavior.quit.title', 'settings.appBehavior.quit.description'),
  links: row('settings.externalLinks.title', 'settings.externalLinks.description'),
  linkCommand: row('settings.externalLinks.command'),
  agentSteps: row('settings.showAgentSteps.title', 'settings.showAgentSteps.description'),
  notifications: row('settings.notifications.desktop.title', 'settings.notifications.desktop.description'),
  messagePreview: row('settings.notifications.preview.title', 'settings.notifications.preview.description'),
} as const;
