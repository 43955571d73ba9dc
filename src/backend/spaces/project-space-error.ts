import type { ProjectSpaceFailure } from '@tevu/contracts/project-spaces';

/** Why a request about a space, or about something in it, was refused. */
export class ProjectSpaceError extends Error {
  override readonly name = 'ProjectSpaceError';
  readonly code: ProjectSpaceFailure;
  /** What the space is called now, when a rename came too late. */
  readonly latestName: string | undefined;

  constructor(code: ProjectSpaceFailure, latestName?: string) {
    super(`Space request refused: ${code}.`);
    this.code = code;
    this.latestName = latestName;
  }
}
