/** How far the members of a team may use each of its agents. Owners and administrators may do everything. */
import { readFile } from 'node:fs/promises';
import {
  AGENT_ACCESS_LEVELS,
  type AgentAccessChange,
  type AgentAccessLevel,
  type AgentAccessLevels,
  type AgentAccessSnapshot,
  parseAgentAccessChange,
} from '@tevu/contracts/agent-access';
import { isDynamicRecord, ownValue } from '@tevu/contracts/runtime-values';
import type { TeamRole } from '@tevu/contracts/team-members';
import { Effect, Semaphore } from 'effect';
import { isMissingFileError, setAsideDamagedFile, writeJsonFileAtomically } from '../../core/atomic-files.ts';
import { createTevuLogger } from '../../core/logger.ts';
import { io, refuse, rewrap, type TeamStoreFailed } from './refusals.ts';

const logger = createTevuLogger('agent-access');

/** The levels of one team. Nobody can vouch for `closed` ones: they count as none. */
export type TeamAccess = AgentAccessChange | 'closed';
const OPEN: AgentAccessChange = { revision: 0, everyone: {}, roles: [] };

interface AccessMember {
  readonly id: string;
  readonly role: TeamRole;
}

const rank = (level: AgentAccessLevel): number => AGENT_ACCESS_LEVELS.indexOf(level);
export const reaches = (level: AgentAccessLevel, least: AgentAccessLevel): boolean => rank(level) >= rank(least);

/** An agent that nobody restricted is open to everybody. Roles only add to what everybody may do. */
export const agentAccessLevel = (access: TeamAccess, { id, role }: AccessMember, agentId: string): AgentAccessLevel => {
  if (role !== 'member') return 'manage';
  if (access === 'closed') return 'none';
  const given = access.roles
    .filter(({ memberIds }) => memberIds.includes(id))
    .flatMap(({ agents }) => ownValue(agents, agentId) ?? []);
  return given.reduce((best, level) => (reaches(level, best) ? level : best), ownValue(access.everyone, agentId) ?? 'manage');
};

const only = (levels: AgentAccessLevels, agentIds: ReadonlySet<string>): AgentAccessLevels =>
  Object.fromEntries(Object.entries(levels).filter(([agentId]) => agentIds.has(agentId)));

/** What a member may read of the levels. `shown`: the agents that they see, in order. */
export const agentAccessSnapshot = (access: TeamAccess, member: AccessMember, shown: readonly string[]): AgentAccessSnapshot => {
  const levels = shown.map((agentId) => [agentId, agentAccessLevel(access, member, agentId)] as const);
  const mine = Object.fromEntries(levels.filter(([, level]) => level !== 'none'));
  const { revision, everyone, roles } = access === 'closed' ? OPEN : access;
  if (member.role === 'member') return { revision, mine };
  const visible = new Set(shown);
  return {
    revision,
    mine,
    everyone: only(everyone, visible),
    roles: roles.map((role) => ({ ...role, agents: only(role.agents, visible) })),
  };
};

const decodeTeams = (value: unknown): Map<string, AgentAccessChange> => {
  if (!isDynamicRecord(value) || value.version !== 1 || !isDynamicRecord(value.servers)) throw new SyntaxError('No levels.');
  return new Map(Object.entries(value.servers).map(([serverId, access]) => [serverId, parseAgentAccessChange(access)]));
};

/** The levels of every team that this installation hosts, in one file. */
export class AgentAccessStore {
  readonly #path: string;
  readonly #writes = Semaphore.makeUnsafe(1);
  readonly #listeners = new Set<() => void>();
  /** Null until the file was read, and while it cannot be. */
  #teams: ReadonlyMap<string, AgentAccessChange> | null = null;
  #isDamaged = false;

  constructor(path: string) {
    this.#path = path;
  }

  /** Without the file everything is open, because nobody has restricted anything. One that cannot be read closes everything. */
  load(): Effect.Effect<void> {
    return Effect.promise(async () => {
      try {
        this.#teams = decodeTeams(JSON.parse(await readFile(this.#path, 'utf8')));
      } catch (failure) {
        if (isMissingFileError(failure)) {
          this.#teams = new Map();
          return;
        }
        this.#isDamaged = true;
        logger.error('The access levels of agents cannot be read: members see no agent until somebody sets them anew.', failure);
      }
    });
  }

  of(serverId: string): TeamAccess {
    return this.#teams === null ? 'closed' : (this.#teams.get(serverId) ?? OPEN);
  }

  /**
   * Refused when the levels have changed since the revision that the change names. `shown` are the agents that whoever changes
   * them can see: the levels of the others stay.
   */
  set(
    serverId: string,
    change: AgentAccessChange,
    { shown, existing }: { readonly shown: ReadonlySet<string>; readonly existing: ReadonlySet<string> },
  ): Effect.Effect<void, TeamStoreFailed> {
    return this.#write(serverId, (access) => {
      if (change.revision !== access.revision) throw refuse('conflict', 'error.team.agentAccessStale');
      const kept = new Set([...existing].filter((agentId) => !shown.has(agentId)));
      const joined = (next: AgentAccessLevels, before: AgentAccessLevels = {}) => ({
        ...only(before, kept),
        ...only(next, shown),
      });
      const roles = change.roles.map((role) => ({
        ...role,
        agents: joined(role.agents, access.roles.find(({ id }) => id === role.id)?.agents),
      }));
      return { everyone: joined(change.everyone, access.everyone), roles };
    });
  }

  /** A copy must not be open to those to whom its source is closed. */
  copyAgent(serverId: string, sourceId: string, copyId: string): Effect.Effect<void, TeamStoreFailed> {
    const copied = (levels: AgentAccessLevels): AgentAccessLevels => {
      const level = ownValue(levels, sourceId);
      return level === undefined ? levels : { ...levels, [copyId]: level };
    };
    return this.#write(serverId, ({ everyone, roles }) => ({
      everyone: copied(everyone),
      roles: roles.map((role) => ({ ...role, agents: copied(role.agents) })),
    }));
  }

  #write(serverId: string, change: (access: AgentAccessChange) => Omit<AgentAccessChange, 'revision'>) {
    const written = Effect.gen({ self: this }, function* () {
      if (this.#teams === null && !this.#isDamaged) yield* io(this.#refuseUnread);
      const access = this.#teams?.get(serverId) ?? OPEN;
      const next = { ...(yield* io(async () => change(access))), revision: access.revision + 1 };
      const teams = new Map(this.#teams).set(serverId, next);
      if (this.#isDamaged) yield* rewrap(setAsideDamagedFile(this.#path));
      this.#isDamaged = false;
      const file = { version: 1, servers: Object.fromEntries(teams) };
      yield* rewrap(writeJsonFileAtomically(this.#path, file, { createDirectory: true }));
      this.#teams = teams;
      for (const listener of this.#listeners) listener();
    });
    return this.#writes.withPermit(Effect.uninterruptible(written));
  }

  /** What the file holds would be lost. */
  readonly #refuseUnread = async (): Promise<never> => {
    throw new Error('The access levels of agents were not read.');
  };

  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
}
