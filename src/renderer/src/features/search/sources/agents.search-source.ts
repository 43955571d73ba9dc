import type { SearchSource } from '../search-sources.ts';
import { agentHits } from './agent-hits.tsx';

export default {
  id: 'agents',
  order: 10,
  title: 'conversation.globalSearch.agents',
  hasTab: true,
  isListed: true,
  useHits: agentHits,
} satisfies SearchSource;
