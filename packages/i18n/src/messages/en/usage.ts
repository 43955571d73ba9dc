/*
 * Labels the usage panel and its columns in English.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * {share} brings its own percent sign: "40%" gives "40% of the cost".
 */
export default defineMessages('usage', {
  'usage.column.cost': 'Cost',
  'usage.column.share': 'Share',
  'usage.column.tokens': 'Tokens',
  'usage.panel.agents': 'Agents',
  'usage.panel.allAgents': 'All agents',
  'usage.panel.loadFailed': 'The usage could not be loaded.',
  'usage.provider.shareOfCost': '{share} of the cost',
  'usage.provider.shareOfTokens': '{share} of the tokens',
  'usage.tokensAmount': '{tokens} tokens',
  'usage.unavailable': 'Not known',
});
