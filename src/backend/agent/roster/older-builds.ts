/** What builds before this one left behind: agents were called bots, knew less of themselves, and were once kept in a file. */
import { existsSync, readFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProviderId } from '@tevu/contracts/agents';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentFolders } from './agent-folders.ts';
import type { StoredAgent } from './stored-agent.ts';

const logger = createTevuLogger('agents');

export const olderIdOf = (agentId: string): string => agentId.replace(/^agent-/, 'bot-');
export const currentIdOf = (agentId: string): string => agentId.replace(/^bot-/, 'agent-');

/** There were three providers then. */
const providerOf = (model: unknown): ProviderId => {
  if (!isString(model)) return 'codex';
  return model.startsWith('claude') ? 'claude' : model.startsWith('grok') ? 'grok' : 'codex';
};

/** The record with the names of today. */
export const currentRecord = (record: DynamicRecord): DynamicRecord => {
  const { marketplaceSource: source, provider = providerOf(record.model) } = record;
  const hasOlderSource = isDynamicRecord(source) && source.listingId === undefined;
  return { ...record, provider, ...(hasOlderSource && { marketplaceSource: { ...source, listingId: source.agentId } }) };
};

/** The agents of the file. One that makes no sense is left alone, and stops the start: it may be all that there is. */
export const readOlderAgents = (path: string): unknown[] => {
  const text = existsSync(path) ? readFileSync(path, 'utf8') : '';
  if (text.trim() === '') return [];
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch {
    file = null;
  }
  const agents = isDynamicRecord(file) && (file.version === 1 || file.version === 2) ? (file.bots ?? file.agents) : null;
  if (!Array.isArray(agents) || !agents.every(isDynamicRecord)) throw new Error(sourceText('error.agent.stateCorrupt'));
  if (agents.some((agent) => 'role' in agent)) throw new Error(sourceText('error.agent.oldRoleField'));
  const ids = agents.map(({ id }) => (isString(id) ? currentIdOf(id) : id));
  if (new Set(ids).size < ids.length) throw new Error(sourceText('error.agent.duplicateIds'));
  return agents.map((agent, index) => ({ avatarSeed: agent.id, ...agent, id: ids[index] }));
};

const move = async (from: string, to: string): Promise<void> => {
  if (!existsSync(from) || existsSync(to)) return;
  try {
    await rename(from, to);
  } catch (failure) {
    logger.warn('Could not move a folder of an agent to its new place.', failure);
  }
};

/** Answers the workspaces that are elsewhere in the end. A folder that cannot be moved keeps its agent. */
export const moveOlderFolders = async (
  agents: readonly StoredAgent[],
  { avatars, olderWorkspaces, workspaceOf }: AgentFolders,
): Promise<ReadonlyMap<string, string>> => {
  const taken = new Set(agents.map(({ id }) => id));
  const places = new Map<string, string>();
  for (const { id, workspacePath } of agents) {
    const olderId = olderIdOf(id);
    if (taken.has(olderId)) continue;
    const [older, current] = [join(olderWorkspaces, olderId), workspaceOf(id)];
    await move(join(avatars, olderId), join(avatars, id));
    await move(older, current);
    const present = [older, current].filter((path) => existsSync(path));
    const [place] = present;
    if (present.length === 1 && place !== undefined && place !== workspacePath) places.set(id, place);
  }
  return places;
};
