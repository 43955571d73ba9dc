/*
 * Keeps a turn's plan and its subagent list as messages in the conversation snapshot, under ids
 * built from the turn id, so a later update finds the same message again. Each update goes through
 * withoutSecrets and a clamp, is written into the snapshot, and only then is announced through the
 * runtime. The class holds nothing but the runtime, so the snapshot is the record of what is
 * shown.
 */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import {
  type ConversationPlan,
  type ConversationSubagent,
  clampConversationPlan,
  clampConversationSubagents,
} from '@tevu/contracts/turn-records';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { withoutSecrets } from '../../core/logging/without-secrets.ts';
import type { ProviderNotificationParams } from '../../providers/clients/contract.ts';
import type { RunningTurn, TurnPlace } from './running-turns.ts';

type Place = Pick<TurnPlace, 'agentId' | 'threadId'> & { readonly turnId: string };

/** The plan and the subagents of a turn: one message each, which every update replaces where it stands. */
export class TurnLists {
  readonly #runtime: ConversationRuntime;

  constructor(runtime: ConversationRuntime) {
    this.#runtime = runtime;
  }

  applyPlan(turn: RunningTurn, update: ProviderNotificationParams['turn/plan/updated']): void {
    const reported = withoutSecrets(update);
    // The status inProgress is respelled to match the keys of MARKS: a step "Run tests" with it
    // ends up as the line "[~] Run tests".
    const plan = clampConversationPlan({
      explanation: reported.explanation ?? null,
      steps: reported.plan.map(({ step, status, activeText }) => ({
        text: step,
        status: status === 'inProgress' ? 'in_progress' : status,
        ...(activeText !== undefined && { activeText }),
      })),
    });
    const snapshot = this.#runtime.ensureSnapshot(turn.agentId, turn.threadId);
    const id = `${turn.turnId}:plan`;
    const shown = snapshot.messages.find((message) => message.id === id);
    // A null plan takes its message away; if there was none, nothing changed and nothing is
    // emitted.
    if (plan === null) {
      if (shown === undefined) return;
      snapshot.messages.splice(snapshot.messages.indexOf(shown), 1);
    } else {
      const message = shown ?? addMessage(snapshot, turn.turnId, id, 'plan');
      Object.assign(message, { text: planText(plan), plan });
    }
    this.#runtime.emitConversation(snapshot);
  }

  /** Background subagents end after their turn: then the list that the turn left changes, and none is made. */
  applySubagents(place: Place, isRunning: boolean, reported: readonly ConversationSubagent[]): void {
    const subagents = clampConversationSubagents(withoutSecrets(reported));
    // Unlike a null plan, a null list leaves the message that is already there.
    if (subagents === null) return;
    const { agentId, threadId, turnId } = place;
    const snapshot = this.#runtime.ensureSnapshot(agentId, threadId);
    const id = `${turnId}:subagents`;
    const shown = this.#runtime.addStoredMessage(snapshot, id);
    if (shown === null && !isRunning) return;
    const message = shown ?? addMessage(snapshot, turnId, id, 'subagents');
    // Must be read before the assign below, which overwrites this same object.
    const before = message.subagents;
    Object.assign(message, { text: subagentsText(subagents), subagents });
    // With equal states only the one message is announced; a new message has no earlier list, so
    // it takes the full emit.
    if (before !== undefined && statesOf(before) === statesOf(subagents)) {
      this.#runtime.emitReplacedMessage(snapshot, id, 'turn.subagents-updated');
    } else this.#runtime.emitConversation(snapshot);
  }
}

const addMessage = ({ messages }: ConversationSnapshot, turnId: string, id: string, itemType: string): ConversationMessage => {
  const createdAt = new Date().toISOString();
  const message: ConversationMessage = { id, turnId, author: 'assistant', text: '', createdAt, status: 'streaming', itemType };
  // The caller fills in the text through the returned object, which is the one now in the
  // snapshot.
  messages.push(message);
  return message;
};

const MARKS = { pending: '[ ]', in_progress: '[~]', completed: '[x]' } as const;
/**
 * An explanation "Fix build" and one completed step "Lint" give two lines, "Fix build" and "[x]
 * Lint".
 */
const planText = ({ explanation, steps }: ConversationPlan): string =>
  [...(explanation === null ? [] : [explanation]), ...steps.map(({ status, text }) => `${MARKS[status]} ${text}`)].join('\n');

/**
 * An empty title falls back to the id.
 */
const subagentsText = (subagents: readonly ConversationSubagent[]): string =>
  subagents.map(({ title, id, status }) => `${title || id}: ${status}`).join('\n');

/** Steps come and go all the time; states are what lists and searches care about. */
const statesOf = (subagents: readonly ConversationSubagent[]): string =>
  JSON.stringify(subagents.map(({ id, status, title, background }) => [id, status, title, background === true]));
