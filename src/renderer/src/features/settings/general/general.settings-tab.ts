/*
 * Describes the general tab, whose title, icon and rows are there at once, while the code of its
 * content is imported only when it is first rendered.
 */
import { SlidersHorizontalIcon } from '@tevu/ui/icon.tsx';
import { lazy } from 'solid-js';
import type { SettingsTab } from '../tabs/settings-tabs.ts';
import { GENERAL_ROWS } from './general-rows.ts';

export default {
  id: 'general',
  order: 20,
  kind: 'personal',
  title: 'settings.general.title',
  description: 'settings.general.description',
  icon: SlidersHorizontalIcon,
  content: lazy(async () => ({ default: (await import('./settings-general-tab.tsx')).SettingsGeneralTab })),
  rows: Object.values(GENERAL_ROWS),
} satisfies SettingsTab;
