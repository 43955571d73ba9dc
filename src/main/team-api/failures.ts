import type { ProjectSpaceFailure } from '@tevu/contracts/project-spaces';
import { errorMessage } from '@tevu/contracts/user-errors';
import { isFixedSourceText } from '@tevu/i18n/source-recognition';
import { sourceText } from '@tevu/i18n/source-text';
import { AgentNotFoundError } from '../../backend/agent/roster/settings/settings-agents.ts';
import { AgentSettingsRefused } from '../../backend/agent/service/failures.ts';
import { WorkspacePathError } from '../../backend/attachments/workspace-paths.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { ProjectSpaceError } from '../../backend/spaces/project-space-error.ts';
import { TeamRefusal, type TeamRefusalKind } from '../../backend/team/host/refusals.ts';
import { HttpError } from './http-error.ts';

const logger = createTevuLogger('team-api');

/** Members end their connection on a 401, so only what concerns the session itself may be one. */
const REFUSALS: Readonly<Record<TeamRefusalKind, number>> = {
  invalid: 400,
  'sign-in': 401,
  forbidden: 403,
  missing: 404,
  conflict: 409,
};
const SPACES: Partial<Readonly<Record<ProjectSpaceFailure, number>>> = {
  permission_denied: 403,
  not_found: 404,
  invalid_input: 400,
  update_required: 426,
};

/** What the member gets to know of a failure. What was not written for people stays in the log. */
export const httpErrorOf = (failure: unknown): HttpError => {
  if (failure instanceof HttpError) return failure;
  const message = errorMessage(failure, '');
  if (failure instanceof WorkspacePathError) return new HttpError(404, failure.memberMessage);
  if (failure instanceof AgentSettingsRefused) return new HttpError(400, message);
  if (failure instanceof AgentNotFoundError) return new HttpError(404, message);
  if (failure instanceof TeamRefusal) return new HttpError(REFUSALS[failure.kind], message);
  if (failure instanceof ProjectSpaceError) {
    const code = failure.code === 'update_required' ? ({ code: 'project_scope_update_required' } as const) : {};
    return new HttpError(SPACES[failure.code] ?? 409, sourceText('error.team.requestFailed'), code);
  }
  if (isFixedSourceText(message) || message.startsWith('Invalid ')) return new HttpError(400, message);
  logger.error('A team request failed.', failure);
  return new HttpError(500, sourceText('error.team.requestFailed'));
};
