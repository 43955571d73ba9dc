import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import type { QuestionAutoPickPreference } from '@tevu/contracts/preferences';
import type { PromptAnswers, QuestionAutoPick } from '@tevu/contracts/prompts';
import { ownValue } from '@tevu/contracts/runtime-values';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { createTevuLogger, registerSecretValues } from '../../core/logger.ts';
import type { AgentProviderClient, ProgramRequest } from '../../providers/clients/contract.ts';
import type { AutoPickClock } from './auto-pick-clock.ts';
import { QuestionAutoPicks } from './auto-picks.ts';
import { InactiveAttentionRequest } from './failures.ts';
import { PromptMessages } from './prompt-messages.ts';
import type { PromptEnd, PromptForm } from './question-forms.ts';
import { AUTOMATIC_RESPONDER, type Responder } from './responder.ts';
import { type AttentionPlace, newRequestId, type WaitingItem, type WaitingItems } from './waiting-items.ts';

const logger = createTevuLogger('attention');

/** A shorter secret is an ordinary word somewhere else. */
const SHORTEST_SECRET = 4;

export interface WaitingPrompt extends WaitingItem {
  readonly kind: 'prompt';
  readonly questions: PromptForm['questions'];
  readonly form: PromptForm;
}

export interface PromptPorts {
  readonly items: WaitingItems<WaitingItem>;
  readonly conversations: Pick<ConversationRuntime, 'change' | 'addStoredMessage'>;
  /** Whether the chat is between one person and the agent. */
  readonly personalThread: (threadId: string) => boolean;
  readonly questionAutoPick: () => QuestionAutoPickPreference;
  readonly clock?: AutoPickClock;
  /** Writes to the agent in the name of the member who answered, or of the person at this computer. */
  readonly sendAnswer: (agentId: string, text: string, sender: Responder['sender']) => void;
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown, agentId?: string) => void;
}

const isPrompt = (item: WaitingItem | null): item is WaitingPrompt => item?.kind === 'prompt';

const promptEvent = (
  { requestId, agentId, threadId, turnId, questions }: WaitingPrompt,
  autoPick: QuestionAutoPick | null,
): AgentEvent => ({
  type: 'prompt',
  requestId,
  agentId,
  threadId,
  turnId,
  questions: [...questions],
  ...(autoPick && { autoPick }),
});

/** Questions of agents. Each stands in its chat, waits for a person, and its program gets exactly one answer. */
export class Prompts {
  readonly #ports: PromptPorts;
  readonly #messages: PromptMessages;
  readonly #autoPicks: QuestionAutoPicks;

  constructor(ports: PromptPorts) {
    this.#ports = ports;
    this.#messages = new PromptMessages(ports.conversations);
    this.#autoPicks = new QuestionAutoPicks({
      setting: ports.questionAutoPick,
      ...(ports.clock && { clock: ports.clock }),
      show: (requestId, view) => this.#showCountdown(requestId, view),
      answer: (requestId, answers, done) => this.respond(requestId, answers, AUTOMATIC_RESPONDER, done),
    });
  }

  waiting(): WaitingPrompt[] {
    return this.#ports.items.all().filter(isPrompt);
  }

  /** Fails when the question can't be written into its chat. */
  ask(client: AgentProviderClient, request: ProgramRequest, place: AttentionPlace, form: PromptForm): WaitingPrompt | null {
    const { items, personalThread } = this.#ports;
    if (items.isRepeat(client, request, place.turnId)) return null;
    const { questions, uiBlock, mayAutoPick } = form;
    const requestId = newRequestId();
    const prompt: WaitingPrompt = {
      ...place,
      kind: 'prompt',
      requestId,
      client,
      request,
      questions,
      form,
      withdraw: () => this.#expire(prompt),
    };
    const countdown = mayAutoPick && personalThread(place.threadId) ? this.#autoPicks.start(requestId, questions) : null;
    try {
      this.#messages.add(prompt, { ...(uiBlock && { uiBlock }), ...(countdown && { automaticChoice: countdown }) });
    } catch (failure) {
      this.#autoPicks.stop(requestId);
      throw failure;
    }
    items.add(prompt, promptEvent(prompt, countdown));
    return prompt;
  }

  /** `done` tells the choices that the application made for the person. */
  respond(requestId: RequestId, answers: PromptAnswers, responder?: Responder, done?: QuestionAutoPick): void {
    const { items } = this.#ports;
    const prompt = items.get(requestId);
    if (!isPrompt(prompt)) throw new InactiveAttentionRequest();
    const secrets = prompt.questions.filter(({ isSecret }) => isSecret).flatMap(({ id }) => ownValue(answers, id) ?? []);
    registerSecretValues(
      secrets.filter((secret) => secret.length >= SHORTEST_SECRET),
      { allowShort: true },
    );
    const end = prompt.form.answer(answers, responder);
    if (!this.#remove(prompt)) return;
    try {
      if (end.message !== undefined) this.#ports.sendAnswer(prompt.agentId, end.message, responder?.sender);
      prompt.client.respond(prompt.request.id, end.reply);
      this.#write(prompt, end, done);
    } catch (failure) {
      this.#write(prompt, prompt.form.expire());
      throw failure;
    } finally {
      items.goesOn(prompt);
    }
  }

  /** Gives the answer when nobody else has by then. */
  answerLater({ requestId }: WaitingPrompt, answers: PromptAnswers, afterMs: number): void {
    const answer = () => {
      if (this.#ports.items.get(requestId) === null) return;
      try {
        this.respond(requestId, answers, AUTOMATIC_RESPONDER);
      } catch (failure) {
        logger.warn('Unable to give a block its auto answer.', failure);
      }
    };
    setTimeout(answer, afterMs).unref();
  }

  countdown(requestId: string): QuestionAutoPick | null {
    return this.#autoPicks.view(requestId);
  }

  deferAutoPick(requestId: RequestId): void {
    this.#autoPicks.defer(String(requestId));
  }

  dispose(): void {
    this.#autoPicks.dispose();
  }

  #remove(prompt: WaitingPrompt): boolean {
    this.#autoPicks.stop(prompt.requestId);
    return this.#ports.items.remove(prompt);
  }

  #expire(prompt: WaitingPrompt): void {
    if (!this.#remove(prompt)) return;
    const end = prompt.form.expire();
    try {
      if (prompt.client.running) prompt.client.respond(prompt.request.id, end.reply);
    } catch (failure) {
      logger.warn('Unable to answer an expired prompt.', failure);
    }
    this.#write(prompt, end);
  }

  #write(prompt: WaitingPrompt, { resolution, blockState }: PromptEnd, automaticChoice?: QuestionAutoPick): void {
    try {
      this.#messages.resolve(prompt, resolution, { state: blockState, automaticChoice });
    } catch (failure) {
      // The program has its answer; the start of the application closes what is left open in the chat.
      this.#ports.emitError('prompt_persistence_failed', failure, prompt.agentId);
    }
  }

  #showCountdown(requestId: string, view: QuestionAutoPick | null): void {
    const prompt = this.#ports.items.get(requestId);
    if (!isPrompt(prompt)) return;
    try {
      this.#messages.showCountdown(prompt, view);
    } catch (failure) {
      this.#ports.emitError('prompt_persistence_failed', failure, prompt.agentId);
    }
    this.#ports.emit(promptEvent(prompt, view));
  }
}
