/** What released versions carry beside the records with which they began. They too are final. */
import {
  anyRecord,
  anyText,
  boolean,
  either,
  finite,
  flag,
  integer,
  list,
  literal,
  mapOf,
  nullable,
  oneOf,
  optional,
  record,
  text,
  where,
} from '../../decoder-kit.ts';
import { id, timeText } from './values.ts';

/**
 * Rules for additions such as plans, side agents, interactive cards, link recoveries, context use
 * and turn progress. They stand on their own: none takes a provider profile, and the two that are
 * events, linkRecoveryNews and turnProgress, carry their type themselves instead of getting it
 * from the events table in bodies.ts.
 */
const planStep = record({
  id,
  text: text(500, 1),
  activeText: optional(text(500, 1)),
  status: oneOf(['pending', 'in_progress', 'completed']),
});
/**
 * A plan has 1 to 100 steps. An empty list is refused, and so is an empty explanation, for which
 * null must be sent.
 */
export const plan = record({ explanation: nullable(text(2000, 1)), steps: list(planStep, 100, { minimum: 1 }) });

export const senderMember = record({ id, name: text(120) });

/**
 * The limits multiply: 24 entries with 40 steps of 500 characters allow 480,000 characters of step
 * text in one list.
 */
export const subagents = list(
  record({
    id,
    title: text(160),
    agentType: nullable(text(160)),
    prompt: nullable(text(4000)),
    status: oneOf(['running', 'completed', 'failed', 'stopped']),
    startedAt: timeText,
    endedAt: nullable(timeText),
    steps: list(
      record({
        id,
        kind: oneOf(['thinking', 'text', 'read', 'search', 'edit', 'command', 'web', 'tool']),
        text: text(500, 1),
      }),
      40,
    ),
    error: nullable(text(2000)),
    background: flag,
  }),
  24,
);

/** The card as its agent wrote it, and of its state what others may know: not how a message to a friend would be repeated. */
export const uiBlock = record({
  version: literal(1),
  blockId: id,
  spec: anyRecord,
  state: record({
    status: oneOf(['pending', 'answered', 'closed', 'expired']),
    response: optional(
      record({
        actionId: anyText,
        values: optional(mapOf(either(anyText, list(anyText)), Number.POSITIVE_INFINITY, anyText)),
        text: optional(anyText),
      }),
    ),
    respondedBy: optional(senderMember),
    respondedAt: optional(timeText),
    outcome: optional(text(500, 1)),
    delivery: optional(oneOf(['sent', 'queued', 'unknown', 'failed'])),
    friendCard: optional(anyRecord),
    autoAnswer: optional(record({ actionId: id, at: timeText, done: optional(boolean) })),
  }),
});

/**
 * Bare fields, so that the stored record and the event stay equal apart from type. One recovery
 * may name up to 1000 targets, and a target's thread may be null.
 */
const recoveryFields = {
  id: text(256, 1),
  sourceId: text(256, 1),
  layer: oneOf(['server', 'model']),
  providerId: optional(anyText),
  subject: text(256),
  startedAt: integer(0),
  recoveredAt: integer(0),
  targets: list(record({ agentId: text(256, 1), threadId: nullable(text(256, 1)) }), 1000),
};
export const linkRecovery = record(recoveryFields);
export const linkRecoveryNews = record({ type: literal('link-recovery'), ...recoveryFields });
export const linkRecoveries = list(linkRecovery, 1000);

/**
 * Zero and fractions pass, -1 is refused.
 */
const amount = where(finite, (value) => value >= 0);
/**
 * Serves twice in contextState: as the permitted names and, by its length of 8, as the limit of
 * the list. A new name raises both.
 */
const CATEGORIES = ['system', 'tools', 'mcp', 'agents', 'memory', 'skills', 'messages', 'other'];
/**
 * windowTokens must be above zero, so dividing usedTokens by it never divides by zero.
 * autoCompactAt is a share from 0 to 1: 0.8 passes, 80 is refused. usage and compaction may be
 * null independently.
 */
export const contextState = record({
  botId: id,
  threadId: id,
  usage: nullable(
    record({
      usedTokens: amount,
      windowTokens: where(amount, (tokens) => tokens > 0),
      nativeManaged: boolean,
      estimated: optional(boolean),
      autoCompactAt: nullable(where(amount, (share) => share <= 1)),
      categories: optional(list(record({ category: oneOf(CATEGORIES), tokens: amount }), CATEGORIES.length)),
    }),
  ),
  compaction: nullable(
    record({
      id,
      startedAt: amount,
      status: oneOf(['running', 'completed', 'failed']),
      beforeTokens: optional(amount),
      afterTokens: optional(amount),
      expectedMs: optional(amount),
    }),
  ),
});

/**
 * Either field may be missing, so a missing olderCount must not be read as 0.
 */
export const historyExtent = record({ olderCount: optional(integer(0)), oldestAt: optional(timeText) });
/**
 * Missing and false are both valid for these marks, so a reader must accept either.
 */
export const queueMarks = record({ editing: optional(boolean), expectsReply: optional(boolean) });

/** Written in the words of the application, which are exchanged afterwards. */
export const turnProgress = record({
  type: literal('turn-progress'),
  agentId: id,
  threadId: id,
  turnId: id,
  detail: anyText,
  step: optional(
    record({
      itemId: id,
      action: anyText,
      toolName: text(64),
      target: optional(text(500)),
      command: optional(text(500)),
      recipientAgentIds: optional(list(id, 32)),
      completed: boolean,
      failed: flag,
    }),
  ),
});
