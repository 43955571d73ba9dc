import type { AgentSummary } from '@tevu/contracts/agents';
import { cleanAgentMessageText } from './message-projection.ts';

type Unread = 'sessionSettingOverrides' | 'sessionSettingResets' | 'hiddenAt';

/** An agent as the pages know it. In the roster it is a live record: read its fields where they are drawn. */
export interface AgentProfile extends Readonly<Omit<AgentSummary, Unread>> {}

export const toAgentProfile = (summary: AgentSummary): AgentProfile => {
  const { sessionSettingOverrides: _overrides, sessionSettingResets: _resets, hiddenAt: _hiddenAt, ...profile } = summary;
  return { ...profile, preview: cleanAgentMessageText(summary.preview) };
};
