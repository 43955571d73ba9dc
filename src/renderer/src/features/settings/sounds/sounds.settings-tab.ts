/*
 * Registers the sounds tab among the personal settings. The tab list imports such entries eagerly,
 * so the component sits behind a lazy import and loads when first needed; the named export is
 * wrapped as the default that lazy expects.
 */
import { Volume2Icon } from '@tevu/ui/icon.tsx';
import { lazy } from 'solid-js';
import type { SettingsTab } from '../tabs/settings-tabs.ts';
import { SOUND_ROWS } from './sound-rows.ts';

export default {
  id: 'sounds',
  order: 40,
  kind: 'personal',
  title: 'settings.sounds.title',
  description: 'settings.sounds.description',
  icon: Volume2Icon,
  content: lazy(async () => ({ default: (await import('./settings-sounds-tab.tsx')).SettingsSoundsTab })),
  rows: Object.values(SOUND_ROWS),
} satisfies SettingsTab;
