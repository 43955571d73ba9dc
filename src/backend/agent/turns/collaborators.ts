/** What turns ask of the services that other folders own. */
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentDefaults, AgentSummary } from '@tevu/contracts/agents';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type { AgentTaskResult, UntrustedQuote } from '@tevu/contracts/queue';
import type { AgentBackgroundWork } from '@tevu/contracts/runtime-snapshot';
import type { ConversationTraceStep, TraceAction } from '@tevu/contracts/turn-records';
import type { AgentProviderClient, ThreadItem } from '../../providers/clients/contract.ts';
import type { ProviderRuntime } from '../../providers/runtime/provider-runtime.ts';

export interface TurnAgents {
  list(): readonly AgentSummary[];
  /** Gives the agent a chat when it has none. Joins the open transaction. */
  ensureThreadIdNow(agentId: string): string;
  /** The loaded sessions of the agent now have its settings of that identity. */
  clearSessionSettingReset(agentId: string, identity: string): void;
}

export type TurnProviders = Pick<
  ProviderRuntime,
  | 'isReady'
  | 'isRecovering'
  | 'isReplacingCli'
  | 'ensureClientForAgent'
  | 'clientForAgent'
  | 'historyClientForAgent'
  | 'agentClientCurrent'
> & { readonly models: Pick<ProviderRuntime['models'], 'current'> };

/** One piece of what a turn reads: text, or a picture. */
export type InputItem = { readonly type: 'text'; readonly text: string } | { readonly type: 'localImage'; readonly path: string };

/** A message of another agent, as its recipient's program reads it. */
export interface TeammatePrompt {
  readonly senderAgentId: string;
  readonly messageId: string;
  readonly replyToMessageId: string | null;
  readonly expectsReply: boolean;
  readonly text: string;
}
export type AgentNames = ReadonlyMap<string, string>;

/** The texts that go to agent programs. */
export interface PromptTexts {
  teammatePrompt(prompt: TeammatePrompt, senderName: string, attachedFiles: readonly string[]): string;
  /** Null for a text that is not made of teammate prompts alone. */
  currentTeammatePrompts(prompt: string): TeammatePrompt[] | null;
  displayMessageReferences(text: string, attachments: readonly AttachmentSummary[], agentNames: AgentNames): string;
  untrustedQuotePrompt(quote: UntrustedQuote, request: string): string;
  taskResultPrompt(result: AgentTaskResult, answer: string): string;
  combinedPromptInput(inputs: readonly InputItem[][], unanswered: readonly string[], agentNames: AgentNames): InputItem[];
  renderHandoffMessage(message: ConversationMessage, agentNames: AgentNames): string;
}

/** What a program is told when it loads a session. */
export interface SessionContext {
  /** Whether the agents work for a team, on a computer at which nobody sits. */
  readonly isServer: boolean;
  /** `developerInstructions`, and for some programs what they send along with their turns. */
  instructions(agent: AgentSummary, place: { readonly threadId: string; readonly isSideThread: boolean }): Promise<object>;
  /** What the instructions say that must reach the agent's next turn when it changes. */
  standing(agent: AgentSummary): unknown;
  /** The application's own tools, as a session declares them. */
  dynamicTools(): readonly unknown[];
}

/** The row of a tool step. */
export interface ToolStepInfo {
  readonly action: TraceAction;
  readonly toolName: string;
  readonly target: string | null;
}

/** Reads what the items of a turn say about its tools. */
export interface ToolSteps {
  isToolItem(item: ThreadItem): boolean;
  toolFailed(item: ThreadItem): boolean;
  /** One line about a running tool step; null for an item that is none. */
  toolProgressText(item: ThreadItem, completed: boolean): string | null;
  toolStepInfo(item: ThreadItem): ToolStepInfo | null;
  toolTraceDetail(item: ThreadItem): {
    readonly command: string | null;
    readonly recipientAgentIds: readonly string[] | null;
    readonly tool: ConversationTraceStep['tool'] | null;
    readonly detail: string | null;
  };
}

/** Keeps what tools were given and what they answered. */
export interface StepDetails {
  observe(place: { readonly threadId: string; readonly turnId: string }, item: ThreadItem, completed: boolean): void;
  summary(turnId: string, itemId: string): Pick<ConversationTraceStep, 'exitCode' | 'outputLines'>;
  /** Stores what is left of the turn. */
  turnEnded(turnId: string): void;
}

export interface TurnAttention {
  /** Questions and approvals of the turn are over. */
  clearForTurn(externalThreadId: string, turnId: string): void;
}

export interface BackgroundWorkList {
  /** What goes on in the background of a chat, as its program reports it. */
  replace(client: AgentProviderClient, agentId: string, threadId: string, items: AgentBackgroundWork['items']): void;
}

export interface TurnHooks {
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown, agentId?: string) => void;
  /** From the start of a stop until the next start. */
  readonly isStopping: () => boolean;
  readonly agentDefaults: () => AgentDefaults;
  readonly approvalMode: (agentId: string) => ApprovalMode;
  /** The agents that this one can write to, and itself. */
  readonly teammates: (agentId: string) => readonly AgentSummary[];
  /** A message of another agent waits: it may go into the turn that its recipient runs. */
  readonly steerAgentMessage: (agentId: string, deliveryId: string) => void;
  /** Throws, with words for the person, when the agent's model cannot read what the turn brings. */
  readonly assertModelServes: (agent: AgentSummary, hasPictures: boolean) => void;
  /** Messages came to no turn; the try has an id of its own. */
  readonly startFailed: (agentId: string, attemptId: string) => void;
  /** The folder that all agents share. */
  readonly sharedRoot: () => string;
}

export const agentOf = (agents: Pick<TurnAgents, 'list'>, agentId: string): AgentSummary | null =>
  agents.list().find(({ id }) => id === agentId) ?? null;

export const namesOf = (agents: Pick<TurnAgents, 'list'>): AgentNames => new Map(agents.list().map(({ id, name }) => [id, name]));
