/** Runs turns of an agent program: what it reports while it works becomes the items of a turn, and every turn ends once. */
import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { RequestError } from '@agentclientprotocol/sdk';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../../../core/logger.ts';
import type { ProviderNotification, ProviderTurnStatus, ThreadItem } from '../contract.ts';
import { type AcpFlavor, type CustomEndpoint, internalFailureMessage, isSessionNotFound, refusalText } from './acp-flavor.ts';
import { readConfigOptions } from './acp-models.ts';
import { type AcpThread, type AcpTurn, newTurn } from './acp-session.ts';
import { mergedToolCall, toolItem } from './acp-tool-items.ts';

const logger = createTevuLogger('acp');

/**
 * Ten minutes in milliseconds.
 */
export const DEFAULT_TURN_STALL_MS = 600_000;
/** A context that shrinks below this part of what it was has been compacted. */
const COMPACTION_RATIO = 0.7;
/** What a program sends again right after a stop is not new work. */
const STOPPED_OUTPUT_MS = 5000;

export interface AcpTurnPorts {
  readonly flavor: AcpFlavor;
  readonly label: string;
  readonly turnStallMs: number;
  readonly providerName: (model: string | null) => string;
  readonly customEndpoint: (model: string) => CustomEndpoint | null;
  readonly redact: (text: string) => string;
  readonly tell: (notification: ProviderNotification) => void;
  readonly diagnostic: (line: string) => void;
  readonly prompt: (thread: AcpThread, blocks: readonly object[]) => Promise<unknown>;
  readonly cancel: (sessionId: string) => Promise<unknown>;
  /** Whether the program answers anything. One that does not is ended. */
  readonly answers: () => Promise<boolean>;
  /** The program no longer has the session. */
  readonly forget: (thread: AcpThread) => void;
  /**
   * Asked once a turn is over, to decide whether turnEnded is called.
   */
  readonly isHeld: (thread: AcpThread) => boolean;
  /** Work may go on in the background of a turn that has ended. */
  readonly turnEnded: (thread: AcpThread, turn: AcpTurn, status: ProviderTurnStatus) => void;
}

/**
 * A turn is begun, announced and run, while apply feeds it the program's updates and watch looks
 * for silence. All of these end it through complete, which acts only while the turn is still the
 * thread's current one. What is shown leaves through the tell port, and the state lives in the
 * thread and the turn, not here.
 */
export class AcpTurns {
  readonly #ports: AcpTurnPorts;
  /**
   * In seconds, shared by all threads of this object.
   */
  #lastStart = 0;

  constructor(ports: AcpTurnPorts) {
    this.#ports = ports;
  }

  begin(thread: AcpThread, turnId: string, given: Pick<AcpTurn, 'unprompted' | 'answerOptional'>): AcpTurn {
    // Keeps starts strictly rising when two turns begin within one millisecond or the clock goes
    // back: two calls at 100.000 give 100.000 and 100.001.
    this.#lastStart = Math.max(Date.now() / 1000, this.#lastStart + 0.001);
    const turn = newTurn(turnId, this.#lastStart, given);
    // From here on an older turn is no longer current, so run, watch and complete ignore it.
    thread.turn = turn;
    return turn;
  }

  announce(thread: AcpThread, turn: AcpTurn): void {
    const started = { threadId: thread.id, turn: { id: turn.id, status: 'inProgress' as const } };
    this.#ports.tell({ method: 'turn/started', params: turn.unprompted ? { ...started, unprompted: true } : started });
  }

  /** Waits for the answer to a prompt that was sent, and ends the turn with it. */
  async run(thread: AcpThread, turn: AcpTurn, answered: Promise<unknown>): Promise<void> {
    try {
      const answer = await answered;
      // The turn may have ended while the prompt was open, for instance through abandon. A late
      // answer must not touch the turn that follows.
      if (thread.turn !== turn || turn.completing) return;
      // An answer that is no record is read as one without a stop reason, which fails the turn
      // unless it was stopped.
      this.#answered(thread, turn, isDynamicRecord(answer) ? answer : {});
    } catch (failure) {
      // A stop often makes the open prompt reject, so after a stop the rejection is an
      // interruption without an error message.
      this.complete(thread, turn, turn.stopped ? 'interrupted' : 'failed', turn.stopped ? null : failure);
    }
  }

  #answered(thread: AcpThread, turn: AcpTurn, { stopReason, usage }: DynamicRecord): void {
    const { customEndpoint, flavor, tell } = this.#ports;
    // Usage is told before the outcome is worked out, so a turn that fails still reports what it
    // used.
    if (isDynamicRecord(usage)) tell({ method: 'tevu/usage', params: { ...inTurn(thread, turn), ...usageOf(usage, turn) } });
    const endpoint = thread.currentModelId === null ? null : customEndpoint(thread.currentModelId);
    let failure: unknown = turn.providerError;
    const hasEnded = stopReason === 'end_turn' && !turn.stopped;
    // An end without any answer or tool call may be a failure in disguise. Thoughts do not count
    // as output, but the flavor learns of them through reasoned. Turns whose answer is optional
    // are exempt.
    if (hasEnded && failure === null && !turn.receivedOutput && !turn.answerOptional) {
      failure = flavor.emptyAnswerFailure?.(turn.reasoned, endpoint) ?? null;
    }
    // The answer is searched for a failure report only if the turn would otherwise succeed, so an
    // error that is already known is not replaced.
    const harness = hasEnded && failure === null ? flavor.sdkHarness : undefined;
    // A position noted during the turn wins; otherwise a match in the text means that the answer
    // is a failure from its start.
    const failedAt = harness ? (turn.sdkFailureAt ?? (harness.answerIsFailure.test(turn.text) ? 0 : null)) : null;
    if (harness && failedAt !== null) {
      const report = turn.text.slice(failedAt).trim();
      failure = new Error(harness.turnFailure(report || turn.text.trim()));
      // Cuts the report out of the answer before complete sends the rest as the final message.
      // With "Done. Error X" and a start of 6, "Done. " stays and "Error X" goes into the error.
      // If nothing follows the start, the whole text goes into the error and no answer stays.
      turn.text = report === '' ? '' : turn.text.slice(0, failedAt);
    }
    // The order matters: a cancellation that follows a refused tool is a normal end, but only if
    // the person did not also stop the turn. After that a stop beats every other reason. A reason
    // such as max_tokens ends up in the last branch and becomes the failure text when no other
    // failure is known.
    if (stopReason === 'cancelled' && turn.refused && !turn.stopped) this.complete(thread, turn, 'completed', null);
    else if (turn.stopped || stopReason === 'cancelled') this.complete(thread, turn, 'interrupted', null);
    else if (stopReason === 'end_turn' && failure === null) this.complete(thread, turn, 'completed', null);
    else this.complete(thread, turn, 'failed', failure ?? String(stopReason));
  }

  /** The one way in which turns end. */
  complete(thread: AcpThread, turn: AcpTurn, status: ProviderTurnStatus, failure: unknown): void {
    // The first caller wins. A prompt's answer, a stop and the watch can all arrive here for one
    // turn.
    if (thread.turn !== turn || turn.completing) return;
    const { flavor, forget, isHeld, tell, turnEnded } = this.#ports;
    // Set before anything is told, so a listener that calls back into complete or apply finds the
    // turn closed.
    turn.completing = true;
    // After a failure it is uncertain what the session took in, so nothing counts as told.
    if (status === 'failed') thread.instructionsSent = null;
    if (status !== 'completed') thread.backgroundSkipUntil = Date.now() + STOPPED_OUTPUT_MS;
    if (status === 'failed' && isSessionNotFound(failure, thread.id, flavor)) forget(thread);
    this.#completeThought(thread, turn);
    // Running tools get a closing status only if the flavor asks for it or the turn was given up.
    // Otherwise they are kept as last shown, and no completion is told for them.
    const isCutOff = status !== 'completed' && (flavor.interruptToolsOnStop || turn.abandoned);
    for (const item of turn.toolItems.values()) {
      const last = isCutOff ? { ...item, status: status === 'failed' ? 'failed' : 'interrupted' } : item;
      turn.messages.push(last);
      if (isCutOff) this.#completed(thread, turn, last);
    }
    turn.toolItems.clear();
    // Comes after the thought and the tools, so the final answer is the last item of the turn.
    this.completeMessage(thread, turn, 'final_answer');
    if (status === 'failed' && failure !== null) {
      tell({ method: 'error', params: { ...inTurn(thread, turn), message: this.#failureText(thread, failure) } });
    }
    // The thread is free before turn/completed is told, so a listener can begin the next turn at
    // once.
    thread.turn = null;
    // Wakes the delay in watch, which would otherwise sleep on for a turn that is over.
    turn.over.abort();
    tell({ method: 'turn/completed', params: { threadId: thread.id, turn: { id: turn.id, status } } });
    if (isHeld(thread)) turnEnded(thread, turn, status);
  }

  /** The client gives the turn up: its program no longer does anything for it. */
  abandon(thread: AcpThread, turn: AcpTurn, failure: unknown): void {
    // Must be set before complete, which reads it to close the running tools.
    turn.abandoned = true;
    this.complete(thread, turn, 'failed', failure);
  }

  #failureText({ currentModelId: model }: AcpThread, failure: unknown): string {
    const { customEndpoint, flavor, label, redact } = this.#ports;
    // RequestError is an Error too, so it has to be tested first to get its own wording.
    const text =
      failure instanceof RequestError ? refusalText(failure) : failure instanceof Error ? failure.message : String(failure);
    // Redacted before any text is built from it, as the result is shown to the person.
    const detail = redact(text);
    const explained = flavor.turnFailure?.({
      ...{ error: failure, detail, redact, model },
      log: (line) => logger.info(redact(line)),
      endpoint: model === null ? null : customEndpoint(model),
    });
    // The flavor's explanation comes first; the general message covers flavors without one and
    // failures they do not know.
    return explained ?? internalFailureMessage(failure, label, detail);
  }

  // What the program reports.

  /** True when the update was about the session, and not about its turn. */
  sessionNews(thread: AcpThread, update: DynamicRecord): boolean {
    const { tell } = this.#ports;
    switch (update.sessionUpdate) {
      case 'config_option_update':
        thread.configOptions = readConfigOptions(update.configOptions);
        tell({ method: 'tevu/sessionSettings/updated', params: { threadId: thread.id } });
        return true;
      case 'usage_update':
        this.#contextNews(thread, update);
        return true;
      case 'compaction_update':
        // An unfinished compaction tells nothing but still counts as handled.
        if (update.status === 'completed') this.#compacted(thread);
        return true;
      default:
        return false;
    }
  }

  #contextNews(thread: AcpThread, { used, size, cost }: DynamicRecord): void {
    const count = isCount(used) ? used : null;
    // Compared before the old count is overwritten. From 100,000 tokens a report of 60,000 is
    // below 70,000 and counts as a compaction, while 80,000 does not.
    if (count !== null && thread.contextUsed !== null && count < thread.contextUsed * COMPACTION_RATIO) this.#compacted(thread);
    if (count !== null) thread.contextUsed = count;
    const { amount, currency } = isDynamicRecord(cost) ? cost : {};
    // A later report replaces the earlier one, and usageOf adds the last one to the turn's usage.
    // Other currencies are left out, as the cost is passed on without its unit.
    if (thread.turn && currency === 'USD' && isCount(amount)) thread.turn.reportedCost = amount;
    // Without a usable window size nothing is told, but the count above is already kept for the
    // next comparison.
    if (count === null || !isCount(size) || size === 0) return;
    const tokenUsage = { last: { totalTokens: count }, modelContextWindow: size };
    this.#ports.tell({ method: 'thread/tokenUsage/updated', params: { threadId: thread.id, tokenUsage } });
  }

  #compacted({ id: threadId }: AcpThread): void {
    this.#ports.tell({ method: 'tevu/context-compaction', params: { threadId, status: 'completed' } });
  }

  apply(thread: AcpThread, turn: AcpTurn, update: DynamicRecord): void {
    if (turn.completing) return;
    switch (update.sessionUpdate) {
      case 'agent_message_chunk':
        this.#answerChunk(thread, turn, update);
        break;
      case 'agent_thought_chunk': {
        const text = textOf(update.content);
        // An empty chunk neither counts as reasoning nor opens a thought.
        if (text === '') return;
        turn.reasoned = true;
        if (isString(update.messageId)) thread.shownIds.add(update.messageId);
        this.#appendThought(thread, turn, text);
        break;
      }
      case 'tool_call':
      case 'tool_call_update':
        this.#toolNews(thread, turn, update);
        break;
      case 'plan':
        this.#planned(thread, turn, update.entries);
        break;
      case 'plan_update': {
        const plan = isDynamicRecord(update.plan) ? update.plan : {};
        if (plan.type === 'items') this.#planned(thread, turn, plan.entries);
        break;
      }
      default:
        return;
    }
  }

  #answerChunk(thread: AcpThread, turn: AcpTurn, { content, messageId }: DynamicRecord): void {
    const text = textOf(content);
    if (text === '') return;
    const id = isString(messageId) ? messageId : null;
    if (id !== null) thread.shownIds.add(id);
    // Closes an open thought first, so it stands before the words that follow it.
    this.#completeThought(thread, turn);
    // A new message id means that the words so far were a message of their own, and they are
    // closed as commentary. Both ids must be known: a chunk without an id is added to the open
    // text.
    if (turn.text !== '' && id !== null && turn.textMessageId !== null && id !== turn.textMessageId) {
      this.completeMessage(thread, turn, 'commentary');
    }
    // Marks where the current message begins within the open text. If "Hello" came under an id and
    // the next chunk has none, the text goes on and the start becomes 5.
    if (turn.text === '' || id !== turn.textMessageId) {
      turn.textMessageId = id;
      turn.textMessageStart = turn.text.length;
    }
    turn.receivedOutput = true;
    turn.text += text;
    this.#delta(thread, turn, turn.itemId, text);
  }

  #toolNews(thread: AcpThread, turn: AcpTurn, update: DynamicRecord): void {
    const { toolCallId: id } = update;
    if (!isString(id)) return;
    // Only running calls are in this map; ended ones are found in messages.
    const known = turn.toolItems.get(id);
    // What a program tells of a call that has ended is nothing new.
    if (!known && turn.messages.some((item) => item.id === id)) return;
    // Updates hold only changes, so they are merged into the raw call kept from before, and the
    // item is built anew from the whole.
    const call = mergedToolCall(isDynamicRecord(known?.call) ? known.call : {}, update);
    const item = toolItem(id, call);
    thread.shownIds.add(id);
    turn.receivedOutput = true;
    // The first sight of a call closes what was being thought or said, which keeps the items in
    // the order in which they happened.
    if (!known) {
      this.#completeThought(thread, turn);
      // Words before a tool are no answer.
      this.completeMessage(thread, turn, 'commentary');
    }
    // The raw call is taken off, since the new item does not have one and the comparison below
    // would always differ.
    const { call: _call, ...last } = known ?? { call: null };
    const isOver = item.status === 'completed' || item.status === 'failed';
    // A running call is told again only when its shown form has changed. One that is first seen
    // when already completed is told as started and then as completed, so a completion has its
    // start.
    if (!known || (!isOver && JSON.stringify(last) !== JSON.stringify(item))) {
      this.#ports.tell({ method: 'item/started', params: { ...inTurn(thread, turn), item } });
    }
    if (!isOver) {
      // The raw call travels with the item until the next update; #completed strips it before
      // telling.
      turn.toolItems.set(id, { ...item, call });
      return;
    }
    // Moving the item to messages is what lets later updates of the same call be recognised and
    // dropped.
    turn.toolItems.delete(id);
    turn.messages.push(item);
    this.#completed(thread, turn, item);
  }

  #planned(thread: AcpThread, turn: AcpTurn, entries: unknown): void {
    // Entries without text are skipped, and a missing status becomes pending. Nothing is
    // remembered, so each notification carries the complete list of its update.
    const plan = (Array.isArray(entries) ? entries.filter(isDynamicRecord) : []).flatMap(({ content, status }) =>
      isString(content) ? [{ step: content, status: status === 'in_progress' ? 'inProgress' : String(status ?? 'pending') }] : [],
    );
    this.#ports.tell({ method: 'turn/plan/updated', params: { ...inTurn(thread, turn), plan } });
  }

  // Answers and thoughts.

  completeMessage(thread: AcpThread, turn: AcpTurn, phase: 'commentary' | 'final_answer'): void {
    if (phase === 'final_answer') {
      // An answer that was set aside returns only if nothing but blanks followed it. It is cleared
      // in either case, so it can be used once.
      if (turn.text.trim() === '' && turn.interruptedAnswer !== null) turn.text = turn.interruptedAnswer;
      turn.interruptedAnswer = null;
    }
    if (turn.text === '') return;
    const item = { type: 'agentMessage', id: turn.itemId, phase, text: turn.text };
    turn.messages.push(item);
    this.#completed(thread, turn, item);
    Object.assign(turn, { text: '', textMessageId: null, textMessageStart: 0 });
    // The next item needs an id of its own. As messages only grows, its length gives a new one:
    // after the first item of turn t1 the id is t1:assistant:1.
    turn.itemId = `${turn.id}:assistant:${turn.messages.length}`;
  }

  #appendThought(thread: AcpThread, turn: AcpTurn, text: string): void {
    // For most flavors a thought ends the words before it, which become commentary. Where thoughts
    // come inside an answer, the text stays open.
    if (!this.#ports.flavor.thoughtsInsideAnswer) this.completeMessage(thread, turn, 'commentary');
    // The start is told once per thought with empty text, and the deltas fill it.
    if (!turn.thoughtStarted) {
      turn.thoughtStarted = true;
      const item = { type: 'agentMessage', id: turn.thoughtItemId, phase: 'commentary', text: '' };
      this.#ports.tell({ method: 'item/started', params: { ...inTurn(thread, turn), item } });
    }
    turn.thought += text;
    this.#delta(thread, turn, turn.thoughtItemId, text);
  }

  #completeThought(thread: AcpThread, turn: AcpTurn): void {
    // Callers need not check for an open thought. Once it is closed, the next one starts under a
    // new id.
    if (!turn.thoughtStarted) return;
    const item = { type: 'agentMessage', id: turn.thoughtItemId, phase: 'commentary', text: turn.thought };
    turn.messages.push(item);
    this.#completed(thread, turn, item);
    Object.assign(turn, { thought: '', thoughtStarted: false });
    turn.thoughtItemId = `${turn.id}:thought:${turn.messages.length}`;
  }

  #delta(thread: AcpThread, turn: AcpTurn, itemId: string, delta: string): void {
    this.#ports.tell({ method: 'item/agentMessage/delta', params: { ...inTurn(thread, turn), itemId, delta } });
  }

  #completed(thread: AcpThread, turn: AcpTurn, shown: ThreadItem): void {
    const { call: _call, ...item } = shown as ThreadItem & { readonly call?: unknown };
    this.#ports.tell({ method: 'item/completed', params: { ...inTurn(thread, turn), item: item as ThreadItem } });
  }

  // Silence.

  /** Ends a turn for which the program does nothing any more. */
  async watch(thread: AcpThread, turn: AcpTurn): Promise<void> {
    const { answers, cancel, diagnostic, flavor, label, providerName, turnStallMs } = this.#ports;
    // Kept apart from lastActivityAt, because an answer to the check shows that the program lives,
    // not that the turn moved on.
    let answeredAt = 0;
    const isOver = () => thread.turn !== turn || turn.completing || turn.stopped;
    while (!isOver()) {
      const silence = Date.now() - Math.max(turn.lastActivityAt, answeredAt);
      // A running tool or an open question to the person explains silence, however long. This does
      // not hold for flavors that keep the prompt open for background work; they are asked
      // instead.
      const isBusy = !flavor.promptOpenForBackgroundTasks && (turn.toolItems.size > 0 || turn.waitingOnUser > 0);
      if (silence < turnStallMs || isBusy) {
        // With a limit of 600,000 ms and 200,000 ms of silence it sleeps the other 400,000. A busy
        // turn that is past the limit gets another full limit.
        const rest = silence < turnStallMs ? turnStallMs - silence : turnStallMs;
        // The end of the turn aborts the delay; the rejection is swallowed and the loop condition
        // then stops the watch. The timer is not referenced, so it does not keep the process
        // alive.
        await delay(rest, null, { signal: turn.over.signal, ref: false }).catch(() => null);
      } else if (flavor.promptOpenForBackgroundTasks) {
        if (!(await answers())) return;
        // The limit is counted anew from here, so a quiet program is asked about once per limit.
        answeredAt = Date.now();
      } else {
        diagnostic(`${label} sent nothing for ${silence} ms; ending turn ${turn.id}.`);
        // Not awaited, and its failure is ignored: a program that is silent may not answer this
        // either, and the turn must end anyway.
        cancel(thread.id).catch(() => {});
        this.abandon(
          thread,
          turn,
          new Error(sourceText('error.agent.turnStalled', { provider: providerName(thread.currentModelId) })),
        );
      }
    }
  }
}

const inTurn = ({ id: threadId }: AcpThread, { id: turnId }: AcpTurn) => ({ threadId, turnId });
/**
 * Zero is a count; negative numbers, NaN, infinity and numbers in strings are not.
 */
const isCount = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value >= 0;
const textOf = (content: unknown): string => {
  const { type, text } = isDynamicRecord(content) ? content : {};
  return type === 'text' && isString(text) ? text : '';
};

/** Some programs count what they read from the cache apart; here it belongs to the input. */
const usageOf = (usage: DynamicRecord, { reportedCost }: AcpTurn) => {
  const count = (key: string): number => (isCount(usage[key]) ? usage[key] : 0);
  const [cachedReadTokens, cachedWriteTokens] = [count('cachedReadTokens'), count('cachedWriteTokens')];
  // If the total covers input, output and cache added together, the cache was counted apart. Input
  // 100, output 50, cache read 900 and total 1,050 gives an input of 1,000. With input 1,000 and
  // the same total, the sum of 1,950 exceeds it, so the cache is already inside and the input
  // stays.
  const isCacheApart =
    count('totalTokens') >= count('inputTokens') + count('outputTokens') + cachedReadTokens + cachedWriteTokens;
  return {
    promptId: randomUUID(),
    usage: {
      ...{
        inputTokens: count('inputTokens') + (isCacheApart ? cachedReadTokens + cachedWriteTokens : 0),
        outputTokens: count('outputTokens'),
      },
      ...{ cachedReadTokens, cachedWriteTokens },
    },
    ...(reportedCost !== null && { cost: reportedCost }),
  };
};
