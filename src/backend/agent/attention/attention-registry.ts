import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentApproval, ApprovalMode } from '@tevu/contracts/ipc-approvals';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import type { QuestionAutoPickPreference } from '@tevu/contracts/preferences';
import type { PromptAnswers } from '@tevu/contracts/prompts';
import { ownValue } from '@tevu/contracts/runtime-values';
import { uiBlockAnswersFromResponse } from '@tevu/contracts/ui-block-questions';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { RoutineScheduler } from '../../neighbours/routines.ts';
import type { AgentProviderClient, ProgramRequest } from '../../providers/clients/contract.ts';
import { APPROVAL_REQUESTS, type ApprovalDecision } from './approval-requests.ts';
import { Approvals, type ToolApprovalOptions } from './approvals.ts';
import { type LocalAttention, localAttention, type RuntimeAttention, runtimeAttention } from './attention-views.ts';
import type { AutoPickClock } from './auto-pick-clock.ts';
import {
  ELICITATION_ACCEPTED,
  ELICITATION_DECLINED,
  elicitationForm,
  MCP_TOOL_CONSENT_ALLOW_ONCE,
  mcpToolCallConsent,
} from './elicitation-form.ts';
import { type AttentionOperationFailed, sync } from './failures.ts';
import { Prompts, type WaitingPrompt } from './prompts.ts';
import {
  askUserForm,
  messageQuestionForm,
  NO_ANSWERS,
  type PromptForm,
  QUESTION_REFUSED,
  userInputForm,
} from './question-forms.ts';
import { noteRefusal } from './refusals.ts';
import type { Responder } from './responder.ts';
import { type TimedAnswer, UI_BLOCK_REFUSED, type UiBlockRequest, uiBlockForm } from './ui-block-form.ts';
import { askedByHelper, placeOf, programThread, programTurn, type WaitingItem, WaitingItems } from './waiting-items.ts';

const logger = createTevuLogger('attention');
const MESSAGE_QUESTION = 'tevu/question';
const ELICITATION = 'mcpServer/elicitation/request';

export interface AttentionOptions {
  readonly conversations: ConversationRuntime;
  readonly routines: Pick<RoutineScheduler, 'markNeedsAttention' | 'markRunningForTurn'>;
  readonly approvalMode: (agentId: string) => ApprovalMode;
  /** Whether the agent may write in its workspace only. */
  readonly workspaceSandboxed: (agentId: string) => boolean;
  /** Whether the path lies in the agent's workspace or in the folder that all agents share. */
  readonly pathWithinReach: (agentId: string, path: string) => boolean;
  /** The command of a program's request as a person reads it. */
  readonly commandText: (params: unknown) => string | null;
  readonly questionAutoPick: () => QuestionAutoPickPreference;
  /** Whether the chat is between one person and the agent: only there questions are answered for the person. */
  readonly personalThread: (threadId: string) => boolean;
  readonly clock?: AutoPickClock;
  /** Writes to the agent in the name of the member who answered, or of the person at this computer. */
  readonly sendAnswer: (agentId: string, text: string, sender: Responder['sender']) => void;
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown, agentId?: string) => void;
  readonly emitRuntimeSnapshot: () => void;
}

/**
 * Everything that agents ask of a person: leave to do something, and questions. Each item has an id of its own, so an answer
 * can reach only the program that asked, and each program gets exactly one answer.
 */
export class AttentionRegistry {
  readonly #options: AttentionOptions;
  readonly #items: WaitingItems<WaitingItem>;
  readonly #approvals: Approvals;
  readonly #prompts: Prompts;

  constructor(options: AttentionOptions) {
    this.#options = options;
    this.#items = new WaitingItems(options);
    this.#approvals = new Approvals({ ...options, items: this.#items });
    this.#prompts = new Prompts({ ...options, items: this.#items });
  }

  // What programs and tools ask.

  /** Whatever a program asks, but for calls of tools. */
  surface(client: AgentProviderClient, request: ProgramRequest): void {
    const approval = ownValue(APPROVAL_REQUESTS, request.method);
    if (approval) this.#approvals.surface(client, request, approval);
    else if (request.method === 'item/tool/requestUserInput')
      this.#ask(client, request, userInputForm(request.params), NO_ANSWERS);
    else if (request.method === MESSAGE_QUESTION) this.#ask(client, request, messageQuestionForm(request.params), null);
    else if (request.method === ELICITATION) this.#surfaceElicitation(client, request);
    else {
      logger.warn('An agent program asked something unknown.', { provider: client.provider, method: request.method });
      client.respond(request.id, null);
    }
  }

  /** An approval that one of the application's own tools needs before it acts: it acts on "accept" only. */
  awaitToolApproval(
    client: AgentProviderClient,
    request: ProgramRequest,
    approval: Omit<AgentApproval, 'requestId'>,
    options: ToolApprovalOptions = {},
  ): Effect.Effect<ApprovalDecision | 'cancel'> {
    return this.#approvals.ofTool(client, request, approval, options);
  }

  surfaceDynamicPrompt(client: AgentProviderClient, request: ProgramRequest): void {
    this.#ask(client, request, askUserForm(request.params), QUESTION_REFUSED);
  }

  surfaceUiBlock(client: AgentProviderClient, request: ProgramRequest, block: UiBlockRequest, timed?: TimedAnswer): void {
    const form = uiBlockForm(block, timed);
    const prompt = this.#ask(client, request, form, UI_BLOCK_REFUSED);
    if (!prompt || !timed || !form?.uiBlock) return;
    const answers = uiBlockAnswersFromResponse(form.uiBlock.spec, { actionId: timed.actionId });
    this.#prompts.answerLater(prompt, answers, timed.afterMs);
  }

  // What people answer.

  respondToApproval(
    { requestId, decision }: { readonly requestId: RequestId; readonly decision: ApprovalDecision },
    responder?: Responder,
  ): Effect.Effect<void, AttentionOperationFailed> {
    return sync(() => this.#approvals.respond(requestId, decision, responder));
  }

  respondToPrompt(
    { requestId, answers }: { readonly requestId: RequestId; readonly answers: PromptAnswers },
    responder?: Responder,
  ): Effect.Effect<void, AttentionOperationFailed> {
    return sync(() => this.#prompts.respond(requestId, answers, responder));
  }

  /** The person wants more time: the countdown of the question begins anew. */
  deferQuestionAutoPick(requestId: RequestId): void {
    this.#prompts.deferAutoPick(requestId);
  }

  /** An approval level changed: what it grants now need not wait. Questions always reach the person. */
  answerGrantedRequests(): void {
    this.#approvals.answerGranted();
    for (const { requestId, agentId, request } of this.#prompts.waiting()) {
      if (request.method !== ELICITATION || !mcpToolCallConsent(request.params)) continue;
      if (!this.#approvals.levelAnswersTool(agentId)) continue;
      try {
        this.#prompts.respond(requestId, MCP_TOOL_CONSENT_ALLOW_ONCE);
      } catch (failure) {
        this.#options.emitError('auto_approval_failed', failure, agentId);
      }
    }
  }

  // What ends without an answer. A program that stops waiting says so by the signal of its request.

  /** What a helper asked stays: it works on, and its program tells when it does not. So do questions that take their time. */
  clearForTurn(externalThreadId: string, turnId: string): void {
    for (const { request, withdraw } of this.#items.all()) {
      if (askedByHelper(request.params) || request.method === MESSAGE_QUESTION) continue;
      const turn = programTurn(request.params);
      if (programThread(request.params) === externalThreadId && (turn === null || turn === turnId)) withdraw();
    }
  }

  /** The client was lost; without one, everything stops. */
  clear(client?: AgentProviderClient): void {
    for (const item of this.#items.all()) {
      const isLost = item.client === client && item.request.method !== MESSAGE_QUESTION;
      if (client === undefined || isLost) item.withdraw();
    }
  }

  /** The agent is deleted. */
  clearAgent(agentId: string): void {
    for (const item of this.#items.all()) if (item.agentId === agentId) item.withdraw();
  }

  dispose(): void {
    this.clear();
    this.#prompts.dispose();
  }

  // What is shown.

  readApproval(requestId: RequestId): AgentApproval | null {
    return this.#approvals.waiting().find((item) => item.requestId === requestId)?.approval ?? null;
  }

  /** For the runtime snapshot: the first few items, cut short. */
  runtimeAttention(): RuntimeAttention {
    const approvals = this.#approvals.waiting().map(({ approval }) => approval);
    const prompts = this.#prompts.waiting().map((prompt) => ({ ...prompt, autoPick: this.#prompts.countdown(prompt.requestId) }));
    return runtimeAttention(prompts, approvals);
  }

  /** Everything that one agent waits for, whole. */
  localAttention(agentId: string): LocalAttention {
    const isOwn = (item: WaitingItem) => item.agentId === agentId;
    const approvals = this.#approvals.waiting().filter(isOwn);
    return localAttention(this.#prompts.waiting().filter(isOwn), approvals);
  }

  /** Null once the item is gone. */
  agentOf(requestId: RequestId): string | null {
    return this.#items.get(requestId)?.agentId ?? null;
  }

  waitingFor(agentId: string): number {
    return this.#items.all().filter((item) => item.agentId === agentId).length;
  }

  #surfaceElicitation(client: AgentProviderClient, request: ProgramRequest): void {
    const { conversations, emitError } = this.#options;
    const externalThreadId = programThread(request.params);
    const agentId = externalThreadId === null ? null : conversations.threads.agentForThread(externalThreadId);
    if (agentId !== null && mcpToolCallConsent(request.params) && this.#approvals.levelAnswersTool(agentId)) {
      client.respond(request.id, ELICITATION_ACCEPTED);
      return;
    }
    // Servers ask beside the turns, so the program does not always know which turn it was for.
    const runningTurn = agentId === null ? null : conversations.ensureSnapshot(agentId, externalThreadId).activeTurnId;
    const form = elicitationForm(request.params);
    if (form === null) {
      client.respond(request.id, ELICITATION_DECLINED);
      emitError('mcp_safety_handoff', new Error(sourceText('error.backend.mcpHandoffDeclined')), agentId ?? undefined);
    } else this.#ask(client, request, form, ELICITATION_DECLINED, programTurn(request.params) ?? runningTurn);
  }

  #ask(
    client: AgentProviderClient,
    request: ProgramRequest,
    form: PromptForm | null,
    refusal: unknown,
    turnId?: string | null,
  ): WaitingPrompt | null {
    const { conversations, emitError } = this.#options;
    const place = placeOf(conversations, request.params, turnId);
    if (place === null || form === null || this.#items.isFull(place.agentId)) {
      client.respond(request.id, refusal);
      noteRefusal(this.#options, place, form === null ? 'unreadable' : 'too-many');
      return null;
    }
    try {
      return this.#prompts.ask(client, request, place, form);
    } catch (failure) {
      client.respond(request.id, refusal);
      emitError('prompt_persistence_failed', failure, place.agentId);
      return null;
    }
  }
}
