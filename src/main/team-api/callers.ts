import type { Peer } from '@tevu/contracts/team-protocol/codec';
import type { Caller } from '../../backend/core/caller.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';

/** Somebody without a session. */
export interface Stranger {
  /** Attempts to sign in are counted by it. */
  readonly source: string;
}

/** The member who sent a request, and what their program understands. */
export interface TeamCaller extends Caller, Peer {
  readonly sessionId: string;
  /** No answer may show them. */
  readonly hiddenAgentIds: ReadonlySet<string>;
}

/** The same, for a request that acts in one space. */
export interface SpaceCaller extends TeamCaller {
  readonly scope: ResourceScope;
}

/** Whoever knows the members of the team. */
export interface TeamDoorkeeper {
  /** Null when the token opens no session. */
  admit(token: string, program: Peer): TeamCaller | null;
}

/** A team without members. */
export const nobody: TeamDoorkeeper = { admit: () => null };
