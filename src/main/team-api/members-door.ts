import type { AgentAccessLevel } from '@tevu/contracts/agent-access';
import type { TeamMember } from '@tevu/contracts/team-members';
import type { Peer } from '@tevu/contracts/team-protocol/codec';
import { markerExclusionsFor } from '@tevu/contracts/team-protocol/markers';
import type { Agents } from '../../backend/agent/roster/agents.ts';
import type { ProjectSpaces } from '../../backend/spaces/project-spaces.ts';
import { type AgentAccessStore, agentAccessLevel, reaches } from '../../backend/team/host/agent-access.ts';
import type { OpenSession } from '../../backend/team/host/sessions.ts';
import type { TeamStore } from '../../backend/team/host/team-store.ts';
import type { TeamCaller, TeamDoorkeeper } from './callers.ts';
import { canShow } from './visible-view.ts';

export interface MembersDoorOptions {
  readonly team: TeamStore;
  readonly access: AgentAccessStore;
  readonly agents: Agents;
  readonly spaces: ProjectSpaces;
}

/** Knows the members and what each of them may see now, whatever was true when a request or a connection began. */
export class MembersDoor implements TeamDoorkeeper {
  readonly #options: MembersDoorOptions;

  constructor(options: MembersDoorOptions) {
    this.#options = options;
  }

  admit(token: string, program: Peer): TeamCaller | null {
    const session = this.#options.team.sessions.authenticate(token);
    return session && this.callerOf(session, program);
  }

  callerOf({ sessionId, member }: OpenSession, { version, capabilities }: Peer): TeamCaller {
    const { sessions } = this.#options.team;
    const current = () => sessions.find(sessionId)?.member ?? null;
    return {
      id: member.id,
      member: { id: member.id, name: member.name ?? member.username },
      sessionId,
      role: () => current()?.role ?? null,
      levelOf: (agentId) => {
        const now = current();
        return now === null ? 'none' : this.levelOf(now, agentId);
      },
      exclusions: markerExclusionsFor(capabilities),
      hiddenAgentIds: this.hiddenFrom(member, { version, capabilities }),
      version,
      capabilities,
    };
  }

  /** Whether somebody who wrote to an agent may still do that, when their message gets its turn. */
  mayChat(memberId: string, agentId: string): boolean {
    const member = this.#options.team.members.find(memberId);
    return member !== null && !member.disabled && reaches(this.levelOf(member, agentId), 'chat');
  }

  levelOf(member: TeamMember, agentId: string): AgentAccessLevel {
    const { access, team } = this.#options;
    const serverId = team.identity.current?.serverId;
    return serverId === undefined ? 'none' : agentAccessLevel(access.of(serverId), member, agentId);
  }

  /** Agents that are closed to the member, that their program cannot show, or that lie in spaces of which it does not know. */
  hiddenFrom(member: TeamMember, { version, capabilities }: Peer): ReadonlySet<string> {
    const { agents, spaces } = this.#options;
    const elsewhere = capabilities.has('project-spaces-v1') ? null : spaces.legacyHiddenAgentIds();
    const hidden = agents.store
      .list()
      .filter((agent) => !canShow(agent, version) || elsewhere?.has(agent.id) || this.levelOf(member, agent.id) === 'none');
    return new Set(hidden.map(({ id }) => id));
  }
}
