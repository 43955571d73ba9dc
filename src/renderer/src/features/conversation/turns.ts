/**
 * What the agents of the shown server do right now: the value of `useTurns()`. Everything in it is live: read it where you draw,
 * and take only operations out of it.
 */
import type { GeolocationRequest } from '@tevu/contracts/agent-events';
import type { BrowserTakeoverRequest } from '@tevu/contracts/browser-requests';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { QueuedMessageUpdate } from '@tevu/contracts/message-requests';
import type { AgentPromptQuestion, PromptAnswers, QuestionAutoPick } from '@tevu/contracts/prompts';
import type { AgentQueueSnapshot } from '@tevu/contracts/queue';
import type { AgentBackgroundWork, AgentContextState, AgentRuntimeSnapshot } from '@tevu/contracts/runtime-snapshot';
import type { TurnStepLine } from './model/turn-step-lines.ts';

export type ByKey<Value> = Readonly<Record<string, Value | undefined>>;

export interface TurnProgress {
  readonly turnId: string;
  /** What the agent says that it does now. */
  readonly detail: string;
}

interface Waiting {
  readonly requestId: string | number;
  readonly agentId: string;
  readonly threadId: string;
  readonly turnId: string;
}
export interface PendingPrompt extends Waiting {
  readonly type: 'prompt';
  readonly questions: readonly AgentPromptQuestion[];
  readonly autoPick?: QuestionAutoPick;
  /** The person has answered, and the host has not yet said so. */
  readonly submitted?: true;
}
export interface PendingTakeover extends Waiting {
  readonly type: 'browser-takeover';
  readonly request: BrowserTakeoverRequest;
}
export type PendingAttention = PendingPrompt | PendingTakeover;
export interface PendingApproval extends AgentApproval {
  /** Its texts are cut: `readWholeApproval` before anything may be allowed. */
  readonly truncated?: true;
}

export interface Turns {
  // By agent id.
  /** The turn that runs in the agent's own chat. */
  readonly activeTurns: ByKey<string>;
  readonly turnProgress: ByKey<TurnProgress>;
  readonly queues: ByKey<AgentQueueSnapshot>;
  /** A message on its way into a turn that the agent's program has not begun yet. */
  readonly startingMessage: (agentId: string) => string | undefined;
  /** What last went wrong in the agent's own chat, until somebody has seen it or the agent works again. */
  readonly failedTurns: ByKey<string>;
  /** Agents that reached a limit of their provider. `resetsAt` counts seconds. */
  readonly usageLimits: ByKey<{ readonly resetsAt: number | null }>;

  // By `threadKey(agentId, threadId)`.
  readonly backgroundWork: ByKey<AgentBackgroundWork['items']>;
  readonly contextStates: ByKey<AgentContextState>;
  readonly nextStepSuggestions: ByKey<{ readonly turnId: string; readonly text: string }>;

  /** By turn id: what a turn did so far, oldest first. Once it has ended, its stored trace tells more. */
  readonly stepLines: ByKey<readonly TurnStepLine[]>;
  readonly usageLimitedModels: NonNullable<AgentRuntimeSnapshot['usageLimitedModels']>;

  // What waits for a person, oldest first. Each item is a live record of its own.
  readonly pendingPrompts: readonly PendingAttention[];
  readonly approvals: readonly PendingApproval[];
  /** Handoffs beyond the budget. The chat's `durableApprovals` tell all about them. */
  readonly delegationApprovals: readonly Waiting[];
  readonly geolocationRequests: readonly GeolocationRequest[];
  /** What the person must answer next in a thread. */
  readonly promptOf: (agentId: string, threadId: string | null) => PendingAttention | null;
  readonly approvalOf: (agentId: string, threadId: string | null) => PendingApproval | null;
  /** How many things wait for a person, in all threads of the agent. */
  readonly needsYou: (agentId: string) => number;

  // Every command answers whether the host took it. Its failure goes to `onError`, else it stands in the agent's chat.
  readonly answerPrompt: (prompt: PendingPrompt, answers: PromptAnswers, options?: AnswerOptions) => Promise<boolean>;
  /** "Wait": the application no longer answers by itself. */
  readonly snoozeQuestionAutoPick: (prompt: PendingPrompt) => Promise<boolean>;
  readonly respondToApproval: (
    approval: PendingApproval,
    decision: 'accept' | 'decline',
    options?: AnswerOptions,
  ) => Promise<boolean>;
  /** Its texts stand in the same record afterwards. */
  readonly readWholeApproval: (approval: PendingApproval, options?: AnswerOptions) => Promise<boolean>;
  readonly cancelQueuedMessage: (agentId: string, deliveryId: string) => Promise<boolean>;
  /** Moves a waiting message into the running turn. */
  readonly steerQueuedMessage: (agentId: string, deliveryId: string) => Promise<boolean>;
  readonly updateQueuedMessage: (change: QueuedMessageUpdate) => Promise<boolean>;
  readonly reorderQueue: (agentId: string, deliveryIds: readonly string[]) => Promise<boolean>;
  /** Also one that has not begun yet. */
  readonly stopActiveTurn: (agentId: string) => Promise<boolean>;
  /** Also one that is over and left helpers at work. */
  readonly stopTurn: (agentId: string, turnId: string) => Promise<boolean>;
  /** The person has seen what went wrong. */
  readonly acknowledgeFailedTurn: (agentId: string) => void;
  readonly dismissNextStepSuggestion: (agentId: string, threadId: string) => void;

  // For the conversation context, which knows more of some things.
  /** A page or snapshot of the agent's own chat tells which turn runs in it. */
  readonly noteActiveTurn: (agentId: string, turnId: string | null) => void;
  /** The chat has the whole text of questions that were told shortened. */
  readonly noteQuestions: (requestId: string | number, questions: readonly AgentPromptQuestion[]) => void;
}

export interface AnswerOptions {
  readonly onError?: (failure: unknown) => void;
}
