/*
 * Supplies the English errors for running workflows: steps, runs or versions that are gone, a
 * model that is busy or silent, and answers that could not be delivered.
 */
import { defineMessages } from '../../../define-messages.ts';

/**
 * The output keys separate stages of delivery. outputPlaceMissing means no target was chosen,
 * outputRefused that the target said no, and outputUncertain that the answer may have arrived. The
 * last one therefore does not suggest trying again, since a repeat could deliver the same answer
 * twice.
 */
export default defineMessages('error.workflow', {
  'error.workflow.agentMissing': 'This step has no agent.',
  'error.workflow.agentStepEnded': 'The agent’s message no longer exists.',
  'error.workflow.conditionUnclear': 'The answer did not say which way to go.',
  'error.workflow.interrupted': 'The step was interrupted.',
  'error.workflow.modelBusy': 'Another workflow step uses the model. Try again in a moment.',
  'error.workflow.modelFailed': 'The model gave no answer.',
  'error.workflow.nodeMissing': 'This step is no longer in the workflow.',
  'error.workflow.nodeUnsupported': 'This kind of step cannot run here.',
  'error.workflow.notRetryable': 'Only a failed or stopped step can run again.',
  'error.workflow.outputConnectionOff': 'The place for this answer is no longer connected.',
  'error.workflow.outputNotRunning': 'The connection for this answer is switched off.',
  'error.workflow.outputPlaceMissing': 'Choose where the answer goes.',
  'error.workflow.outputRefused': 'The answer was not accepted there.',
  'error.workflow.outputUncertain': 'It is not certain that the answer arrived.',
  'error.workflow.runMissing': 'This run no longer exists.',
  'error.workflow.serverTooOld': 'This server has no workflows yet.',
  'error.workflow.stepMissing': 'This step no longer exists.',
  'error.workflow.tooLarge': 'This workflow is too large.',
  'error.workflow.versionMissing': 'This version no longer exists.',
});
