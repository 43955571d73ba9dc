/*
 * Holds the texts and search anchors of the two sound settings, shared by the tab that draws the
 * rows and the entry that registers it.
 */
import type { SettingsSearchRow } from '../tabs/settings-tabs.ts';

export const SOUND_ROWS = {
  events: {
    titleKey: 'settings.sounds.events.title',
    descriptionKey: 'settings.sounds.events.description',
    anchor: 'settings.sounds.events.title',
  },
  actions: {
    titleKey: 'settings.sounds.actions.title',
    descriptionKey: 'settings.sounds.actions.description',
    anchor: 'settings.sounds.actions.title',
  },
} as const satisfies Record<string, SettingsSearchRow>;
