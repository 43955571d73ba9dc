/**
 * What one member may see. Agents that are closed to them, or that their program cannot show, leave no trace in any answer or event:
 * not in lists, orders, maps, or as the name behind something else.
 */
import { type AgentSummary, isProviderId } from '@tevu/contracts/agents';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { encodeAnswer, type Peer } from '@tevu/contracts/team-protocol/codec';
import { knowsProvider, type TeamProtocolVersion } from '@tevu/contracts/team-protocol/versions';
import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('team-api');
const NO_CAPABILITIES: ReadonlySet<string> = new Set();

const shown = new WeakMap<AgentSummary, Map<TeamProtocolVersion, boolean>>();
const reported = new Set<string>();

/** Whether a program of that version can show the agent. Asked once for each state of an agent. */
export const canShow = (agent: AgentSummary, version: TeamProtocolVersion): boolean => {
  const answers = shown.get(agent) ?? new Map<TeamProtocolVersion, boolean>();
  shown.set(agent, answers);
  const known = answers.get(version);
  if (known !== undefined) return known;
  const result = knowsProvider(version, agent.provider) && isDescribed(agent, version);
  answers.set(version, result);
  return result;
};

const isDescribed = (agent: AgentSummary, version: TeamProtocolVersion): boolean => {
  try {
    encodeAnswer('agent', agent, { version, capabilities: NO_CAPABILITIES });
    return true;
  } catch {
    const place = `${version} ${agent.id}`;
    if (!reported.has(place)) {
      logger.warn(`Team API protocol ${version} cannot describe agent ${agent.id}; it is hidden from these clients.`);
    }
    reported.add(place);
    return false;
  }
};

/** Lists of agent ids. */
const ID_LISTS: ReadonlySet<string> = new Set(['agentOrder', 'agentIds']);
/** Maps by agent id. */
const ID_MAPS: ReadonlySet<string> = new Set(['agentAssignments', 'agents']);
/** Lists whose elements are told by the id of a provider. */
const PROVIDER_LISTS: ReadonlySet<string> = new Set(['providers']);
/** Ids of agents that only point to one. */
const POINTERS: ReadonlySet<string> = new Set(['typingAgentId', 'leadAgentId']);
/** Parts without which their record says nothing. */
const ESSENTIAL: ReadonlySet<string> = new Set(['snapshot', 'page', 'approval', 'request']);

/** The value as the member may see it, or null when nothing is left of it. */
export const visibleView = (value: unknown, hidden: ReadonlySet<string>, { version }: Pick<Peer, 'version'>): unknown => {
  if (hidden.size === 0 && version === 8) return value;
  const isHidden = (id: unknown): boolean => isString(id) && hidden.has(id);
  const isForeign = (provider: unknown): boolean => isProviderId(provider) && !knowsProvider(version, provider);

  const walk = (part: unknown, key: string, listKey: string): unknown => {
    if (Array.isArray(part)) {
      return part.flatMap((element: unknown) => {
        if (ID_LISTS.has(key) && isHidden(element)) return [];
        const left = walk(element, '', key);
        return left === null && element !== null ? [] : [left];
      });
    }
    if (!isDynamicRecord(part)) return part;
    if (isForeign(part.provider) || (PROVIDER_LISTS.has(listKey) && isForeign(part.id)) || isHidden(part.id)) return null;
    if (part.kind !== 'agent' && isHidden(part.agentId)) return null;
    if (key === 'auth' && isForeign(part.kind)) return { kind: 'unknown' };

    const entries: [string, unknown][] = [];
    for (const [name, member] of Object.entries(part)) {
      if (ID_MAPS.has(key) && hidden.has(name)) continue;
      if (POINTERS.has(name) && isHidden(member)) {
        entries.push([name, null]);
        continue;
      }
      const left = walk(member, name, '');
      if (left === null && member !== null && ESSENTIAL.has(name)) return null;
      entries.push([name, left]);
    }
    const isForeignStatus = 'cliVersion' in part && isDynamicRecord(part.auth) && isForeign(part.auth.kind);
    return { ...Object.fromEntries(entries), ...(isForeignStatus && { cliVersion: null, message: null }) };
  };
  return walk(value, '', '');
};
