/*
 * Registers the settings as a source of the search through everything.
 */
import type { SearchSource } from '../../search/search-sources.ts';
import { settingHits } from './setting-hits.tsx';

export default {
  id: 'settings',
  order: 70,
  title: 'app.settingsPage.title',
  isShort: true,
  useHits: settingHits,
} satisfies SearchSource;
