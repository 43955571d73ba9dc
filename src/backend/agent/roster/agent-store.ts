import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import type { AgentProfileDraft } from '@tevu/contracts/agent-profiles';
import {
  type AgentMarketplaceSource,
  type HiddenAgent,
  isAgentSessionSettingOverrides,
  type SessionSettingOverrides,
} from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../../core/logger.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { SpaceWriteScope } from '../../spaces/ownership.ts';
import { AgentRoster, type RosterWrite } from './agent-roster.ts';
import { currentIdOf, readOlderAgents } from './older-builds.ts';
import {
  type AgentChanges,
  assertStorable,
  profileChanges,
  readStoredAgent,
  type StoredAgent,
  withChanges,
} from './stored-agent.ts';

const logger = createTevuLogger('agents');

export type AgentUpdate = AgentChanges & { readonly agentId: string };

export interface AdditionOptions {
  /** The space that the agent goes into; without one the default space. */
  readonly space?: SpaceWriteScope;
  /** Runs inside the write, for what must come with the agent. Its throw undoes all. */
  readonly atCommit?: (agent: StoredAgent) => void;
}

export interface AgentStoreOptions {
  readonly database: DatabaseCore;
  readonly workspaceOf: (agentId: string) => string;
}

/**
 * The agents of this computer, all in memory and in their order.
 *
 * Every change is one synchronous write of the whole list. It joins an open transaction, whose later statements see it, and is
 * undone with it.
 */
export class AgentStore {
  readonly #database: DatabaseCore;
  readonly #roster: AgentRoster;
  readonly #listeners = new Set<(agents: readonly StoredAgent[]) => void>();
  #agents: readonly StoredAgent[];
  #isAnnounced = false;

  constructor({ database, workspaceOf }: AgentStoreOptions) {
    this.#database = database;
    this.#roster = new AgentRoster(database);
    const read = (records: readonly unknown[]): StoredAgent[] => {
      const agents = records.flatMap((record) => readStoredAgent(record, workspaceOf) ?? []);
      if (agents.length < records.length) logger.error('Records without the id of an agent were left out.');
      return agents;
    };
    this.#agents = read(this.#roster.read());
    if (this.#agents.length === 0) {
      const lost = read(this.#roster.readNewestEvent() ?? readOlderAgents(join(database.userDataPath, 'agents.json')));
      if (lost.length > 0) this.#write({ agents: lost, eventType: 'agents.recovered' });
    }
    this.#reclaimThreads();
  }

  /** Hidden agents too. */
  list(): readonly StoredAgent[] {
    return this.#agents;
  }

  get(agentId: string): StoredAgent | null {
    return this.#agents.find(({ id }) => id === agentId) ?? null;
  }

  require(agentId: string): StoredAgent {
    const agent = this.get(agentId);
    if (agent === null) throw new Error(sourceText('error.agent.unknown', { id: agentId }));
    return agent;
  }

  isHidden(agentId: string): boolean {
    return this.get(agentId)?.hiddenAt !== undefined;
  }

  hiddenAgents(): HiddenAgent[] {
    return this.#agents.flatMap(({ id, hiddenAt }) => (hiddenAt === undefined ? [] : { agentId: id, hiddenAt }));
  }

  /** Whether the thread is some agent's own chat. */
  ownsThread(threadId: string): boolean {
    return this.#agents.some((agent) => agent.threadId === threadId);
  }

  /** Hears of every commit that changed an agent, once. */
  subscribe(listener: (agents: readonly StoredAgent[]) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  update({ agentId, ...changes }: AgentUpdate, by: { readonly initiatingAgentId?: string } = {}): StoredAgent {
    const before = this.require(agentId);
    const agent = withChanges(before, changes);
    const isSameModel = agent.provider === before.provider && agent.model === before.model;
    if (isSameModel) return this.#put(agent, 'agent.updated');
    const runtime = ({ provider, model }: StoredAgent) => ({ provider, model });
    return this.#put(agent, 'agent.updated', { agentId, from: runtime(before), to: runtime(agent), ...by });
  }

  /** A reviewed profile shows the drawn face, not an uploaded picture. */
  applyProfile(agentId: string, draft: AgentProfileDraft): StoredAgent {
    const agent = withChanges(this.require(agentId), profileChanges(draft));
    return this.#put({ ...agent, avatarUrl: null, updatedAt: now() }, 'agent.updated');
  }

  /** A second hide keeps the first time. */
  setHidden(agentId: string, hiddenAt: string | null): StoredAgent {
    const { hiddenAt: since, ...agent } = this.require(agentId);
    if (hiddenAt === null) return this.#put(agent, 'agent.restored');
    return this.#put({ ...agent, hiddenAt: since ?? hiddenAt }, 'agent.hidden');
  }

  /** The agent's place on the marketplace. */
  setMarketplaceSource(agentId: string, marketplaceSource: AgentMarketplaceSource): StoredAgent {
    const agent = { ...this.require(agentId), marketplaceSource, updatedAt: now() };
    return this.#put(agent, 'agent.marketplace-source-updated');
  }

  /** The address of the uploaded picture, or null for the drawn face. */
  setAvatarUrl(agentId: string, avatarUrl: string | null): StoredAgent {
    const agent = { ...this.require(agentId), avatarUrl, updatedAt: now() };
    return this.#put(agent, avatarUrl === null ? 'agent.avatar-removed' : 'agent.avatar-updated');
  }

  /** `resetIdentity` names the provider identity whose open sessions must still hear of the change. */
  setSessionSettingOverrides(agentId: string, overrides: SessionSettingOverrides, resetIdentity?: string): StoredAgent {
    if (!isAgentSessionSettingOverrides(overrides)) throw new Error(sourceText('error.provider.sessionSettingInvalid'));
    const agent = this.require(agentId);
    const resets = new Set([...(agent.sessionSettingResets ?? []), ...(resetIdentity === undefined ? [] : [resetIdentity])]);
    const changed = { ...agent, sessionSettingOverrides: overrides };
    return this.#put(resets.size > 0 ? { ...changed, sessionSettingResets: [...resets] } : changed, 'agent.updated');
  }

  /** All open sessions of the identity have heard of the change. */
  clearSessionSettingReset(agentId: string, identity: string): void {
    const agent = this.require(agentId);
    if (!agent.sessionSettingResets?.includes(identity)) return;
    const sessionSettingResets = agent.sessionSettingResets.filter((other) => other !== identity);
    this.#put({ ...agent, sessionSettingResets }, 'agent.updated');
  }

  /** The agent's own chat. An agent without one gets it, with its row. */
  ensureThreadIdNow(agentId: string): string {
    const agent = this.require(agentId);
    if (agent.threadId !== null) return agent.threadId;
    const threadId = `tevu-thread-${randomUUID()}`;
    this.#put({ ...agent, threadId }, 'thread.created');
    return threadId;
  }

  /** Their folders are somewhere else now. */
  setWorkspacePaths(paths: ReadonlyMap<string, string>): void {
    const agents = this.#agents.map((agent) => ({ ...agent, workspacePath: paths.get(agent.id) ?? agent.workspacePath }));
    this.#write({ agents, eventType: 'agents.workspaces-moved' });
  }

  /** New agents come first. */
  add(agent: StoredAgent, { space, atCommit }: AdditionOptions = {}): StoredAgent {
    assertStorable(agent);
    const claim = space && { scope: space, agentId: agent.id };
    this.#database.transaction(() => {
      this.#write({ agents: [agent, ...this.#agents], eventType: 'agent.created', claim });
      atCommit?.(agent);
    });
    return agent;
  }

  /** Deletes the agent with all its rows, but for its mail. */
  remove(agentId: string): void {
    const agents = this.#agents.filter(({ id }) => id !== agentId);
    this.#follow(agents, () => this.#roster.delete(agentId, agents));
  }

  /** Gives chats that fell out of the list back to agents that have none: nobody would ever see them. */
  #reclaimThreads(): void {
    const threads = new Map<string, string>();
    const unclaimed = this.#roster.unclaimedThreads();
    for (const { threadId, agentId } of unclaimed) {
      const agent = this.get(agentId) ?? this.get(currentIdOf(agentId));
      if (agent?.threadId === null && !threads.has(agent.id)) threads.set(agent.id, threadId);
    }
    if (threads.size > 0) {
      const agents = this.#agents.map((agent) => ({ ...agent, threadId: threads.get(agent.id) ?? agent.threadId }));
      this.#write({ agents, eventType: 'thread.reclaimed' });
    }
    const count = unclaimed.length - threads.size;
    if (count > 0) logger.warn('Threads remain that no agent claims.', { count });
  }

  #put(agent: StoredAgent, eventType: string, modelChange?: RosterWrite['modelChange']): StoredAgent {
    const before = this.require(agent.id);
    if (isDeepStrictEqual(agent, before)) return before;
    assertStorable(agent);
    this.#write({ agents: this.#agents.map((other) => (other === before ? agent : other)), eventType, modelChange });
    return agent;
  }

  #write(write: RosterWrite): void {
    this.#follow(write.agents, () => this.#roster.write(write));
  }

  #follow(agents: readonly StoredAgent[], write: () => void): void {
    const before = this.#agents;
    this.#database.transaction(() => {
      write();
      this.#agents = agents;
      this.#database.afterRollback(() => {
        this.#agents = before;
      });
      this.#announce();
    });
  }

  #announce(): void {
    if (this.#isAnnounced) return;
    this.#isAnnounced = true;
    this.#database.afterRollback(() => {
      this.#isAnnounced = false;
    });
    this.#database.afterCommit(() => {
      this.#isAnnounced = false;
      for (const listener of this.#listeners) listener(this.#agents);
    });
  }
}

const now = (): string => new Date().toISOString();
