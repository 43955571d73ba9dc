import type { SearchSource } from '../search-sources.ts';
import { messageHits } from './message-hits.tsx';

export default {
  id: 'messages',
  order: 30,
  title: 'conversation.globalSearch.messages',
  hasTab: true,
  useHits: messageHits,
} satisfies SearchSource;
