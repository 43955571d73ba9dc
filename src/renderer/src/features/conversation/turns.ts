/** What the agents of the shown server do right now: the value of `useTurns()`. Records are live: read them where you draw. */
import type { GeolocationRequest } from '@tevu/contracts/agent-events';
import type { AgentModelChoice } from '@tevu/contracts/agents';
import type { BrowserTakeoverRequest } from '@tevu/contracts/browser-requests';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { AgentPromptQuestion, PromptAnswers, QuestionAutoPick } from '@tevu/contracts/prompts';
import type { AgentQueueSnapshot } from '@tevu/contracts/queue';
import type { AgentWait, RoutineFields } from '@tevu/contracts/routines';
import type { AgentBackgroundWork, AgentContextState } from '@tevu/contracts/runtime-snapshot';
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
  /** The person answered; the agent has not gone on yet. */
  readonly submitted: boolean;
}
export interface PendingTakeover extends Waiting {
  readonly type: 'browser-takeover';
  readonly request: BrowserTakeoverRequest;
}
export type PendingAttention = PendingPrompt | PendingTakeover;

export interface PendingApproval extends AgentApproval {
  /** Texts are cut: get the whole with `readWholeApproval` before anything may be allowed. */
  readonly truncated: boolean;
}

export interface Turns {
  // By agent id.
  /** The turn that runs in the agent's own chat. */
  readonly activeTurns: ByKey<string>;
  readonly turnProgress: ByKey<TurnProgress>;
  readonly queues: ByKey<AgentQueueSnapshot>;
  /** The last turn, when it failed and nobody has seen that yet. */
  readonly failedTurns: ByKey<string>;
  /** Agents that reached a limit of their provider; `resetsAt` counts seconds. */
  readonly usageLimits: ByKey<{ readonly resetsAt: number | null }>;
  readonly waits: ByKey<readonly AgentWait[]>;
  /** `current` is false while they are read anew. */
  readonly routines: ByKey<{ readonly routines: readonly RoutineFields[]; readonly current: boolean }>;

  // By `threadKey(agentId, threadId)`.
  readonly backgroundWork: ByKey<AgentBackgroundWork['items']>;
  readonly contextStates: ByKey<AgentContextState>;
  readonly nextStepSuggestions: ByKey<{ readonly turnId: string; readonly text: string }>;

  /** By turn id: what a running turn did so far, oldest first. */
  readonly stepLines: ByKey<readonly TurnStepLine[]>;
  readonly usageLimitedModels: readonly (AgentModelChoice & { readonly resetsAt: number | null })[];

  // What waits for a person, oldest first.
  readonly pendingPrompts: readonly PendingAttention[];
  readonly approvals: readonly PendingApproval[];
  /** Handoffs beyond the budget; the chat's `durableApprovals` tell all about them. */
  readonly delegationApprovals: readonly Waiting[];
  readonly geolocationRequests: readonly GeolocationRequest[];
  /** What the chat's person must answer next. */
  readonly promptOf: (agentId: string, threadId: string | null) => PendingAttention | null;
  readonly approvalOf: (agentId: string, threadId: string | null) => PendingApproval | null;
  /** How many things wait for a person, in all threads of the agent. */
  readonly needsYou: (agentId: string) => number;

  /**
   * Answers to agents. They resolve to whether the host took them. A failure goes to `onError`, else it stands in the agent's chat.
   */
  readonly answerPrompt: (prompt: PendingPrompt, answers: PromptAnswers, options?: AnswerOptions) => Promise<boolean>;
  readonly respondToApproval: (
    approval: Pick<PendingApproval, 'agentId' | 'requestId'>,
    decision: 'accept' | 'decline',
    options?: AnswerOptions,
  ) => Promise<boolean>;
  readonly readWholeApproval: (approval: PendingApproval) => Promise<PendingApproval | null>;
  readonly respondToBrowserTakeover: (
    takeover: PendingTakeover,
    decision: 'complete' | 'cancel',
    options?: AnswerOptions,
  ) => Promise<boolean>;
  readonly respondToGeolocation: (
    request: GeolocationRequest,
    decision: 'allow' | 'allow-always' | 'block',
  ) => Promise<boolean>;
  /** "Wait": the application no longer answers by itself. */
  readonly snoozeQuestionAutoPick: (prompt: PendingPrompt) => Promise<boolean>;

  // The queue and the running turn. The new state comes by event.
  readonly cancelQueuedMessage: (agentId: string, deliveryId: string) => Promise<boolean>;
  /** Moves a queued message into the running turn. */
  readonly steerQueuedMessage: (agentId: string, deliveryId: string) => Promise<boolean>;
  readonly updateQueuedMessage: (change: QueuedMessageChange) => Promise<boolean>;
  readonly reorderQueue: (agentId: string, deliveryIds: readonly string[]) => Promise<boolean>;
  readonly stopActiveTurn: (agentId: string) => Promise<boolean>;
  readonly cancelWait: (agentId: string, waitId: string) => Promise<boolean>;
  readonly checkWaitNow: (agentId: string, waitId: string) => Promise<boolean>;
  /** `left`: no further suggestion for this chat. */
  readonly dismissNextStepSuggestion: (agentId: string, threadId: string, left?: boolean) => void;

  readonly loadQueues: (agentIds: readonly string[]) => Promise<void>;
  readonly loadWaits: (agentId: string) => Promise<void>;
  readonly refreshRoutineIds: (agentId: string) => Promise<void>;
}

export interface AnswerOptions {
  readonly onError?: (failure: unknown) => void;
}

export interface QueuedMessageChange {
  readonly agentId: string;
  readonly deliveryId: string;
  readonly text: string;
  readonly keepAttachmentIds: string[];
  readonly attachmentDraftIds: string[];
  /** Where the message waits, when the window may show another server by now. */
  readonly serverId?: string;
}
