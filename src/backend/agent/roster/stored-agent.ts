import type { AgentProfileDraft } from '@tevu/contracts/agent-profiles';
import { agentProviderDescriptor } from '@tevu/contracts/agent-providers';
import {
  type AgentAccess,
  type AgentModelChoice,
  type AgentSummary,
  agentSummaryFields,
  isAgentSummary,
  isProviderId,
  type ModelId,
  type ProviderId,
} from '@tevu/contracts/agents';
import { isDynamicRecord, isOneOf, ownValue } from '@tevu/contracts/runtime-values';
import { isGeneratedAgentId } from './agent-folders.ts';
import { parseAvatarAddress } from './avatar-reference.ts';
import { currentRecord } from './older-builds.ts';

/** An agent of this computer. A record never changes: a change makes a new one. */
export interface StoredAgent extends Readonly<AgentSummary> {
  readonly provider: ProviderId;
  readonly access: AgentAccess;
  readonly computerUse: boolean;
}

export const modelChoiceOf = ({ provider, model, providerAccountId }: StoredAgent): AgentModelChoice => ({
  provider,
  model,
  ...(providerAccountId && { providerAccountId }),
});

/** Fields that have operations of their own. */
const KEPT = ['id', 'threadId', 'workspacePath', 'updatedAt', 'hiddenAt', 'avatarUrl'] as const;
type Settings = Omit<StoredAgent, (typeof KEPT)[number]>;
/** Null takes away what an agent may lack. */
export type AgentChanges = {
  readonly [Key in keyof Settings]?: Settings[Key] | (undefined extends Settings[Key] ? null : never);
};

const DEFAULT_PROVIDER = 'codex';
/** For a program whose models are known only once it runs. */
const UNKNOWN_MODEL: ModelId = 'default';

export const newAgent = (id: string, workspaceOf: (agentId: string) => string): StoredAgent => ({
  id,
  name: '',
  title: '',
  description: '',
  notifications: true,
  provider: DEFAULT_PROVIDER,
  model: agentProviderDescriptor(DEFAULT_PROVIDER).defaultModel ?? UNKNOWN_MODEL,
  reasoningEffort: 'medium',
  access: 'full',
  computerUse: true,
  threadId: null,
  workspacePath: workspaceOf(id),
  preview: '',
  updatedAt: null,
  avatarSeed: id,
  avatarHue: null,
  avatarUrl: null,
});

const fits = (key: string, value: unknown): boolean => {
  if (key === 'provider') return isProviderId(value);
  const field = ownValue(agentSummaryFields, key);
  // A field of a newer version stays as it is.
  if (field === undefined) return true;
  return ('presence' in field ? field.rule : field).is(value);
};

const mayLack = (key: string): boolean => 'presence' in (ownValue(agentSummaryFields, key) ?? {});
const SETTINGS = Object.keys(agentSummaryFields).filter((key) => !isOneOf(key, KEPT)) as (keyof Settings)[];

/** Takes settings alone, whatever else the record of a request holds. */
export const withChanges = (agent: StoredAgent, changes: AgentChanges): StoredAgent => {
  const next = { ...agent };
  for (const key of SETTINGS) {
    const value = changes[key];
    if (value === null && mayLack(key)) delete next[key];
    else if (value !== undefined) Object.assign(next, { [key]: value });
  }
  return next;
};

export const profileChanges = ({ sectionId: _place, starterPrompts = [], ...profile }: AgentProfileDraft): AgentChanges => ({
  ...profile,
  starterPrompts: starterPrompts.length > 0 ? starterPrompts : null,
});

/** A damaged field costs only itself: the agent keeps its chat and its files. Null for what is no agent at all. */
export const readStoredAgent = (value: unknown, workspaceOf: (agentId: string) => string): StoredAgent | null => {
  if (!isDynamicRecord(value) || !isGeneratedAgentId(value.id)) return null;
  const { id } = value;
  const sound = Object.entries(currentRecord(value)).filter(([key, part]) => fits(key, part));
  const agent: StoredAgent = { ...newAgent(id, workspaceOf), ...Object.fromEntries(sound) };
  return parseAvatarAddress(id, agent.avatarUrl) === null ? { ...agent, avatarUrl: null } : agent;
};

/** What team members and pages could not read must not be stored. */
export const assertStorable = (agent: StoredAgent): void => {
  if (isAgentSummary(agent)) return;
  const field = Object.entries(agent).find(([key, value]) => !fits(key, value));
  throw new Error(`Invalid agent${field ? ` ${field[0]}` : ''}.`);
};
