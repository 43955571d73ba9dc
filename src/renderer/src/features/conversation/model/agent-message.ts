import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ClaudeStopOutcome } from '@tevu/contracts/queue';
import type { ConversationPlan } from '@tevu/contracts/turn-records';
import type { ActionMarker } from './action-marker.ts';

export interface MessagePlan extends ConversationPlan {
  /** Its turn ended before the plan was done. */
  readonly stopped: boolean;
}

/** What a friend group asked of the agent; the row belongs to no stored message. */
export interface GroupGuestTask {
  readonly group: string;
  readonly status: 'answered' | 'answering' | 'failed' | 'pending' | 'queued' | 'review';
  readonly name: string;
  readonly answer?: string;
}

type Carried =
  | 'turnId'
  | 'itemType'
  | 'desktopSendId'
  | 'senderAgentId'
  | 'senderMember'
  | 'replyToMessageId'
  | 'reaction'
  | 'reactions'
  | 'attachments'
  | 'voiceRecording'
  | 'imageGeneration'
  | 'questionPrompt'
  | 'uiBlock'
  | 'exchange'
  | 'routine'
  | 'subagents'
  | 'memoryChanges'
  | 'trace'
  | 'untrustedQuote'
  | 'taskResult';

/**
 * One row of a chat. In a chat's state a row is a live record: it stays the same object while its message changes, and whoever
 * draws a field hears of changes of that field alone. So read fields where they are drawn, and never copy a row.
 */
export interface AgentMessage extends Readonly<Partial<Pick<ConversationMessage, Carried>>> {
  /** That of the stored message; "thinking:" and the turn's id for the thoughts of a turn. */
  readonly id: string;
  /** "you": a person wrote it, this one or `senderMember`. */
  readonly author: 'you' | 'agent';
  readonly body: string;
  /** ISO. Draw it with `formatMessageTime`, so that it follows the person's language. */
  readonly createdAt: string;
  readonly kind: 'text' | 'thinking' | 'plan' | 'subagents' | 'memory-changes' | 'action-marker' | 'task-result';
  readonly streaming?: boolean;
  /** Absent when all went well. */
  readonly status?: 'failed' | 'interrupted';
  /** Why the agent failed at a person's message, in the host's words. */
  readonly failure?: string;
  /** How a person's message was stopped on the protected route. */
  readonly claudeStopOutcome?: ClaudeStopOutcome;
  readonly actionMarker?: ActionMarker;
  readonly plan?: MessagePlan;
  /** The thoughts of a thinking row, oldest first, with their message ids and times. */
  readonly items?: readonly string[];
  readonly itemIds?: readonly string[];
  readonly itemCreatedAt?: readonly string[];
  readonly groupGuestTask?: GroupGuestTask;
}
