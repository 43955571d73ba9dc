/** How far each member of a server may use each of its agents. */
import {
  count,
  type Decoder,
  decoder,
  identifier,
  list,
  mapOf,
  oneOf,
  optional,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/** In growing reach: the agent is hidden, can be seen, used, changed. */
export const AGENT_ACCESS_LEVELS = ['none', 'view', 'chat', 'manage'] as const;
export type AgentAccessLevel = (typeof AGENT_ACCESS_LEVELS)[number];
/** Levels by agent id. */
export type AgentAccessLevels = Record<string, AgentAccessLevel>;
const levels: Rule<AgentAccessLevels> = mapOf(oneOf(AGENT_ACCESS_LEVELS));

const role = record({ id: identifier, name: text(100), memberIds: list(identifier, INPUT_LIMITS.teamMembers), agents: levels });
/** A named group of members, who get at least these levels. */
export interface AgentAccessRole extends TypeOf<typeof role> {}
const roles: Rule<AgentAccessRole[]> = list(role as Rule<AgentAccessRole>, 100, { distinct: (one) => one.id });

const snapshot = record({ revision: count, mine: levels, everyone: optional(levels), roles: optional(roles) });
/** Only owners and administrators read what `everyone` and the roles give. */
export interface AgentAccessSnapshot extends TypeOf<typeof snapshot> {}
export const decodeAgentAccessSnapshot: Decoder<AgentAccessSnapshot> = decoder(snapshot, 'Invalid agent access.');

const change = strictRecord({ revision: count, everyone: levels, roles });
/** Replaces all levels; refused when the revision is no longer the newest. */
export interface AgentAccessChange extends TypeOf<typeof change> {}
export const parseAgentAccessChange: Decoder<AgentAccessChange> = decoder(change, 'Invalid agent access change.');
