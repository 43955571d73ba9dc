import type { TeamErrorCode } from '@tevu/contracts/team-protocol/errors';
import { sourceText } from '@tevu/i18n/source-text';

export interface HttpErrorDetails {
  readonly code?: TeamErrorCode;
  /** What else the member's program needs to go on. */
  readonly details?: Readonly<Record<string, unknown>>;
}

/** A refusal that the member gets to read. */
export class HttpError extends Error {
  override readonly name = 'HttpError';
  readonly status: number;
  readonly code: TeamErrorCode | undefined;
  readonly details: Readonly<Record<string, unknown>>;

  constructor(status: number, message: string, { code, details = {} }: HttpErrorDetails = {}) {
    super(message);
    this.status = status;
    this.code = code;
    this.details = details;
  }
}

/** The same answer for an agent that is missing, hidden or in another space: it tells nothing of which. */
export const agentNotFound = (): HttpError => new HttpError(404, sourceText('error.team.agentNotFound'));
