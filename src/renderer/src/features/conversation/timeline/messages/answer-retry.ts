/** What "Send again" does for an answer that did not satisfy. */
import type { AgentMessage } from '../../model/agent-message.ts';

export type RetryTarget =
  /** The delivery that failed is tried once more. */
  | { readonly answerId: string; readonly failed: { readonly id: string; readonly attempt: string } }
  /** The same words go out as a new message. */
  | { readonly answerId: string; readonly text: string };

/** `isRepeatable`: the host can repeat a delivery, as this computer does for its agents. */
export const answerRetry = (
  answer: AgentMessage,
  request: AgentMessage | undefined,
  isRepeatable: boolean,
): RetryTarget | null => {
  if (!request || request.claudeStopOutcome || request.body.trim() === '') return null;
  if (request.attachments?.length || request.voiceRecording || request.questionPrompt || request.actionMarker) return null;
  const isSameTurn = answer.turnId === request.turnId;
  const areKnown = answer.turnId !== undefined && request.turnId !== undefined;
  if (answer.status === 'failed' || request.status === 'failed') {
    if (!isRepeatable || request.status !== 'failed' || !areKnown || !isSameTurn) return null;
    return { answerId: answer.id, failed: { id: request.id, attempt: request.turnId! } };
  }
  return areKnown && !isSameTurn ? null : { answerId: answer.id, text: request.body };
};
