import type { SearchSource } from '../search-sources.ts';
import { actionHits } from './action-hits.tsx';

export default {
  id: 'actions',
  order: 60,
  title: 'conversation.globalSearch.actions',
  isShort: true,
  useHits: actionHits,
} satisfies SearchSource;
