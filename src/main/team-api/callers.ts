import type { Peer } from '@tevu/contracts/team-protocol/codec';
import type { Caller } from '../../backend/core/caller.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';

/** Somebody without a session. */
export interface Stranger extends Peer {
  /** Where the request came from. */
  readonly source: string;
}

/** A file on its way to the host. */
export interface Upload {
  readonly chunks: AsyncIterable<Buffer>;
  /** As the member named it. */
  readonly mimeType: string;
  /** Null when the member did not say it. */
  readonly size: number | null;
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

/** The same, for a request whose body is a file. */
export interface UploadCaller extends SpaceCaller {
  readonly upload: Upload;
}

/** Whoever knows the members of the team. */
export interface TeamDoorkeeper {
  /** Null when the token opens no session. */
  admit(token: string, program: Peer): TeamCaller | null;
}

/** A team without members. */
export const nobody: TeamDoorkeeper = { admit: () => null };
