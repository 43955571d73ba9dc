/*
 * Collects the steps of a running turn in a map and turns them into one trace when the turn ends.
 * Each observed tool item or agent message adds or updates a step, and a tool item can also yield
 * a progress step to show at once. Choosing the message that suits a trace is a separate function,
 * which looks only at the messages and not at the collected steps.
 */
import type { AgentSummary } from '@tevu/contracts/agents';
import { cutText } from '@tevu/contracts/clip-text';
import { conversationItemTypeRole } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import {
  type ConversationTraceStep,
  type ConversationTurnTrace,
  STEP_TEXT_LIMIT,
  TRACE_STEPS,
  type TurnProgressStep,
} from '@tevu/contracts/turn-records';
import { redactText } from '../../core/logger.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import type { ToolSteps } from './collaborators.ts';

const TOOL_NAME_LIMIT = 64;
/**
 * Redacts before cutting, since a secret cut in half might no longer be recognised. Blank text
 * becomes undefined, so withoutEmpty drops the field.
 */
const shownText = (text: string | null | undefined, limit = STEP_TEXT_LIMIT): string | undefined =>
  text?.trim() ? cutText(redactText(text.trim()), limit) : undefined;

/** Everything that a turn did, step by step, until its end puts it on one of its messages. */
export class TurnTrace {
  readonly #startedAt: string;
  readonly #agentsNamed: (called: string) => readonly AgentSummary[];
  /**
   * Keyed by the full item id, though the id inside a step is shortened. Updating a key keeps its
   * position, so steps stay in the order first seen.
   */
  readonly #steps = new Map<string, ConversationTraceStep>();

  constructor(startedAt: string, agentsNamed: (called: string) => readonly AgentSummary[]) {
    this.#startedAt = startedAt;
    this.#agentsNamed = agentsNamed;
  }

  /** Notes the item, and answers what a tool step shows while the turn runs. */
  observe(
    steps: ToolSteps,
    item: ThreadItem,
    completed: boolean,
    progressText: string | null,
    summary: Pick<ConversationTraceStep, 'exitCode' | 'outputLines'>,
  ): TurnProgressStep | null {
    const isTool = steps.isToolItem(item);
    if (!isTool && item.type !== 'agentMessage') return null;
    const outcome = {
      ...(completed && steps.toolFailed(item) && { failed: true as const }),
      ...(completed && item.status === 'declined' && { declined: true as const }),
    };
    if (!isTool) {
      this.#keep(item.id, completed, { kind: item.phase === 'commentary' ? 'reasoning' : 'message' });
      return null;
    }
    const info = steps.toolStepInfo(item);
    const { command, recipientAgentIds, tool, detail } = steps.toolTraceDetail(item);
    // A name that matches no agent, or more than one, is left out rather than guessed at.
    const recipients = (recipientAgentIds ?? []).flatMap((called) => {
      const named = this.#agentsNamed(called);
      return named.length === 1 ? named.map(({ id }) => id) : [];
    });
    const shown = {
      ...(info !== null && { action: info.action, toolName: cutText(redactText(info.toolName), TOOL_NAME_LIMIT) }),
      ...withoutEmpty({ command: shownText(command), target: shownText(info?.target) }),
      ...(recipients.length > 0 && { recipientAgentIds: recipients.slice(0, INPUT_LIMITS.messageRecipients) }),
      ...outcome,
    };
    const { exitCode, outputLines } = summary;
    // Dropping undefined fields matters here: #keep spreads these facts over the earlier ones, so
    // a command noted at the start survives a later report without it.
    this.#keep(item.id, completed, {
      kind: 'tool',
      ...shown,
      ...withoutEmpty({
        text: shownText(progressText),
        detail: shownText(detail),
        tool: tool ?? undefined,
        exitCode,
        outputLines,
      }),
    });
    const { action, toolName, ...progress } = shown;
    // The step is already kept by now; null only means that there is no progress to show.
    if (action === undefined || toolName === undefined || !isIdentifier(item.id)) return null;
    return { ...progress, action, toolName, itemId: item.id, completed };
  }

  /** Null when the turn did nothing that can be shown. */
  end(endedAt: string): ConversationTurnTrace | null {
    if (this.#steps.size === 0) return null;
    // Steps still open get the end of the turn as their own end.
    const steps = [...this.#steps.values()].map((step) => ({ ...step, endedAt: step.endedAt ?? endedAt }));
    return { startedAt: this.#startedAt, endedAt, steps };
  }

  #keep(itemId: string, completed: boolean, facts: Omit<ConversationTraceStep, 'id' | 'startedAt' | 'endedAt'>): void {
    const known = this.#steps.get(itemId);
    // Once the map is full, new items are ignored, but known ones still update.
    if (known === undefined && this.#steps.size === TRACE_STEPS) return;
    const now = new Date().toISOString();
    const id = itemId.slice(0, INPUT_LIMITS.identifier);
    // An item first seen when completed starts and ends at the same moment.
    this.#steps.set(itemId, { ...known, ...facts, id, startedAt: known?.startedAt ?? now, endedAt: completed ? now : null });
  }
}

/**
 * Only undefined is dropped, so an exit code of 0 stays.
 */
const withoutEmpty = <Fields extends object>(fields: Fields): { [Key in keyof Fields]?: Exclude<Fields[Key], undefined> } =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined)) as {
    [Key in keyof Fields]?: Exclude<Fields[Key], undefined>;
  };

/** The turn's last answer; without one, its last thought. */
export const traceMessage = (messages: readonly ConversationMessage[], turnId: string): ConversationMessage | null => {
  let thought: ConversationMessage | null = null;
  // Goes from newest to oldest, so the first thought met is the latest. The search continues after
  // it, because an earlier answer with text still wins: for answer "Done", thought, blank answer,
  // the result is "Done".
  for (const message of messages.toReversed()) {
    if (message.turnId !== turnId || message.author !== 'assistant') continue;
    const { trace } = conversationItemTypeRole(message.itemType);
    if (trace === 'without-answer') thought ??= message;
    else if (trace && message.text.trim() !== '') return message;
  }
  return thought;
};
