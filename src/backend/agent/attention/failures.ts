import { sourceText } from '@tevu/i18n/source-text';
import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';

/** Nobody waits for the answer any more. */
export class InactiveAttentionRequest extends Error {
  override readonly name = 'InactiveAttentionRequest';
  constructor() {
    super(sourceText('error.backend.promptInactive'));
  }
}

/** Whoever answers may not give this answer. */
export class ForbiddenAttentionAnswer extends Error {
  override readonly name = 'ForbiddenAttentionAnswer';
  constructor() {
    super(sourceText('error.backend.uiBlockActionNotAllowed'));
  }
}

/** The refusal, or what a collaborator failed with, is the cause. */
export class AttentionOperationFailed extends wrappingFailure('AttentionOperationFailed') {}
export const { io, sync } = causeHelpers(AttentionOperationFailed);
