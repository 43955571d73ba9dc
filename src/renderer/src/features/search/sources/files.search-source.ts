import type { SearchSource } from '../search-sources.ts';
import { fileHits } from './file-hits.tsx';

export default {
  id: 'files',
  order: 40,
  title: 'conversation.globalSearch.files',
  hasTab: true,
  useHits: fileHits,
} satisfies SearchSource;
