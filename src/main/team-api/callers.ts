import type { Caller } from '../../backend/core/caller.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';

/** Somebody without a session. */
export interface Stranger {
  /** Attempts to sign in are counted by it. */
  readonly source: string;
}

/** The member who sent a request. */
export interface TeamCaller extends Caller {
  readonly sessionId: string;
  readonly protocol: number;
  /** What the member's program understands. */
  readonly capabilities: ReadonlySet<string>;
  /** No answer may show them. */
  readonly hiddenAgentIds: ReadonlySet<string>;
}

/** The same, for a request that acts in one space. */
export interface SpaceCaller extends TeamCaller {
  readonly scope: ResourceScope;
}

export interface CallerAnnouncement {
  readonly protocol: number;
  readonly capabilities: ReadonlySet<string>;
}

/** Whoever knows the members of the team. */
export interface TeamDoorkeeper {
  /** Null when the token opens no session. */
  admit(token: string, announcement: CallerAnnouncement): TeamCaller | null;
}

/** A team without members. */
export const nobody: TeamDoorkeeper = { admit: () => null };
