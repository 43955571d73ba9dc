/** Agent programs of a person's own that speak the Agent Client Protocol. Pages see them without the values of their environment. */
import { AGENT_PROVIDERS } from './agents.ts';
import {
  absent,
  type Decoder,
  decoder,
  integer,
  list,
  matching,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

export const CUSTOM_AGENT_LIMITS = {
  agents: 32,
  command: 4096,
  args: 64,
  arg: 4096,
  env: 64,
  envValue: 8192,
  usagePrompt: 2000,
  usageAnswer: 4000,
  capabilities: 32,
  checkModels: 200,
} as const;

export type CustomAgentId = string;
/** Never grows: an agent that took the id of a later provider before that one came must stay readable and removable. */
const AGENT_IDS_RESERVED_AT_RELEASE: readonly string[] = ['codex', 'claude', 'grok', 'opencode', 'antigravity', 'acp', 'custom'];
/** The first part of the agent's model ids, so it holds neither "_" nor "/". */
export const customAgentId: Rule<CustomAgentId> = where(
  matching(/^[a-z0-9][a-z0-9-]{0,39}$/),
  (id) => !AGENT_IDS_RESERVED_AT_RELEASE.includes(id),
);
export const isCustomAgentId: Predicate<CustomAgentId> = customAgentId.is;
/** The id of an agent to save: it must also differ from every provider of today. */
export const isNewCustomAgentId: Predicate<CustomAgentId> = where(
  customAgentId,
  (id) => !(AGENT_PROVIDERS as readonly string[]).includes(id),
).is;

const envName = matching(/^[A-Za-z_][A-Za-z0-9_]{0,254}$/);
export const isCustomAgentEnvName: Predicate<string> = envName.is;
const usagePrompt = text(CUSTOM_AGENT_LIMITS.usagePrompt);
export const isCustomAgentUsagePrompt: Predicate<string> = usagePrompt.is;
export const customAgentArgs: Rule<string[]> = list(text(CUSTOM_AGENT_LIMITS.arg), CUSTOM_AGENT_LIMITS.args);

const summary = record({
  env: absent,
  secret: absent,
  value: absent,
  id: customAgentId,
  name: text(INPUT_LIMITS.agentName),
  command: text(CUSTOM_AGENT_LIMITS.command),
  args: customAgentArgs,
  envNames: list(envName, CUSTOM_AGENT_LIMITS.env),
  /** Asks the agent for its usage. */
  usagePrompt: optional(nullable(usagePrompt)),
  /** The program that the command stands for now; null when there is none. */
  resolvedCommand: nullable(text(CUSTOM_AGENT_LIMITS.command)),
});
export interface CustomAgentSummary extends TypeOf<typeof summary> {}
export const customAgentSummary: Rule<CustomAgentSummary> = summary;
export const isCustomAgentSummary: Predicate<CustomAgentSummary> = summary.is;

const checkResult = record({
  agentName: text(INPUT_LIMITS.agentName),
  version: nullable(text(160)),
  protocolVersion: integer(0, Number.MAX_SAFE_INTEGER),
  capabilities: list(text(128), CUSTOM_AGENT_LIMITS.capabilities),
  models: list(text(160), CUSTOM_AGENT_LIMITS.checkModels),
});
/** What a program said of itself when it was started to test its settings. */
export interface CustomAgentCheckResult extends TypeOf<typeof checkResult> {}
export const isCustomAgentCheckResult: Predicate<CustomAgentCheckResult> = checkResult.is;
export const decodeCustomAgentCheckResult: Decoder<CustomAgentCheckResult> = decoder(checkResult, 'Invalid agent check.');

/** Whether a change is in use already, or waits until the agents on these programs are done. */
const restart = oneOf(['restarted', 'waiting']);
export type CustomAgentRestart = TypeOf<typeof restart>;
export const decodeCustomAgentRestart: Decoder<CustomAgentRestart> = decoder(restart, 'Invalid restart answer.');
export const decodeCustomAgentSummaries: Decoder<CustomAgentSummary[]> = decoder(
  list(customAgentSummary, CUSTOM_AGENT_LIMITS.agents),
  'Invalid custom agents.',
);
const usages = list(record({ id: customAgentId, text: text(CUSTOM_AGENT_LIMITS.usageAnswer) }), CUSTOM_AGENT_LIMITS.agents);
export type CustomAgentUsages = TypeOf<typeof usages>;
export const decodeCustomAgentUsages: Decoder<CustomAgentUsages> = decoder(usages, 'Invalid custom agent usage.');

// What pages send. A program gets each argument as one line.

const oneLine = (value: string): boolean => !/[\0\r\n]/.test(value);
const args = where(customAgentArgs, (values) => values.every(oneLine));
const env = list(record({ name: envName, value: nullable(text(CUSTOM_AGENT_LIMITS.envValue)) }), CUSTOM_AGENT_LIMITS.env, {
  distinct: (entry) => entry.name,
});
const programFields = { command: text(CUSTOM_AGENT_LIMITS.command), args, env };
const savedAgent = strictRecord({
  ...programFields,
  id: where(customAgentId, isNewCustomAgentId),
  name: text(INPUT_LIMITS.agentName),
  usagePrompt: nullable(usagePrompt),
});
export type SaveCustomAgentInput = TypeOf<typeof savedAgent>;
export const parseSaveCustomAgent: Decoder<SaveCustomAgentInput> = decoder(savedAgent, 'Invalid custom agent.');
const check = strictRecord({ ...programFields, savedAgentId: optional(customAgentId) });
export type CheckCustomAgentInput = TypeOf<typeof check>;
export const parseCheckCustomAgent: Decoder<CheckCustomAgentInput> = decoder(check, 'Invalid custom agent.');
export const parseDeleteCustomAgent: Decoder<{ id: CustomAgentId }> = decoder(
  strictRecord({ id: customAgentId }),
  'Invalid custom agent.',
);
