import type { AgentProfileDraft, GenerateAgentProfile } from '@tevu/contracts/agent-profiles';

/** A profile that is generated anew leaves alone what the person locked. */
export const keepLockedFields = (
  generated: AgentProfileDraft,
  { draft, locked = [] }: Pick<GenerateAgentProfile, 'draft' | 'locked'>,
): AgentProfileDraft =>
  draft ? { ...generated, ...Object.fromEntries(locked.map((field) => [field, draft[field]])) } : generated;
