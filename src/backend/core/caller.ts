import type { AgentAccessLevel } from '@tevu/contracts/agent-access';
import type { MessageSender } from '@tevu/contracts/queue';
import type { TeamRole } from '@tevu/contracts/team-members';
import type { MarkerExclusions } from '@tevu/contracts/team-protocol/markers';

/**
 * On whose behalf a service works: the person at this computer, or a member of the team that it hosts. Operations that depend on
 * who asks require one, so that nobody is taken for the owner by omission.
 */
export interface Caller {
  /** Read marks and sent messages are kept under it. */
  readonly id: string;
  /** How messages name a member; null for the person at this computer. */
  readonly member: MessageSender | null;
  /** As it is now, whatever it was when the request began; null once they may do nothing here. */
  readonly role: () => TeamRole | null;
  /** How far they may use an agent now. */
  readonly levelOf: (agentId: string) => AgentAccessLevel;
  /** What their program cannot show in a chat. */
  readonly exclusions?: MarkerExclusions;
}

export const LOCAL_OWNER_ID = 'local-owner';

/** The person at this computer. */
export const localCaller: Caller = { id: LOCAL_OWNER_ID, member: null, role: () => 'owner', levelOf: () => 'manage' };

export const mayAdminister = (caller: Caller): boolean => {
  const role = caller.role();
  return role === 'owner' || role === 'admin';
};
