/** A chat told by what has changed in it. The pages of this computer get this form; everybody else gets whole snapshots. */
import { type ConversationMessage, conversationMessage } from './conversation-message.ts';
import { type ConversationSnapshot, LINK_RECOVERIES, linkRecoveryEvent } from './conversation-snapshot.ts';
import {
  anyText,
  boolean,
  count,
  flag,
  identifier,
  list,
  listing,
  nullable,
  optional,
  type Rule,
  record,
  type TypeOf,
} from './decoder-kit.ts';
import { agentApproval } from './ipc-approvals.ts';

const growth = record({ messageId: identifier, text: anyText, revision: count });
/** Text that a message has gained, and the revision of the chat with which it did. */
export interface MessageGrowth extends TypeOf<typeof growth> {}

const place = record({ messageId: identifier, after: nullable(identifier), isMoved: boolean });
/** Where a message stands that is new, or that was moved. `after` is null for the first one that the host has in memory. */
export interface MessagePlace extends TypeOf<typeof place> {}

export const conversationChangesFields = {
  agentId: identifier,
  threadId: nullable(identifier),
  revision: count,
  /** From 1 on, for each document of a page: it rises by one with each event of the chat. Whoever misses one reads the chat again. */
  number: count,
  /** Lower than `number` where one event tells what several would have told. */
  firstNumber: count,
  /** Absent: as before. */
  activeTurnId: optional(nullable(identifier)),
  /** To be applied in this order. */
  growth: list(growth as Rule<MessageGrowth>),
  messages: listing(conversationMessage, 'conversation message'),
  /** Those of `messages` that keep their text; it is not sent again. */
  sameTexts: list(identifier),
  places: list(place as Rule<MessagePlace>),
  removedMessageIds: list(identifier),
  linkRecoveries: optional(list(linkRecoveryEvent, LINK_RECOVERIES)),
  durableApprovals: optional(list(agentApproval)),
  /** So much had changed that it was left out: read the chat again. */
  isCut: flag,
};
const changes = record(conversationChangesFields);
export interface ChatUpdate extends TypeOf<typeof changes> {
  messages: ConversationMessage[];
}
export type UnnumberedUpdate = Omit<ChatUpdate, 'number' | 'firstNumber'>;

const NOTHING = { growth: [], messages: [], sameTexts: [], places: [], removedMessageIds: [] };

/** The changes that one streamed piece of text makes. */
export const changesOfDelta = ({
  agentId,
  threadId,
  messageId,
  delta,
  revision,
}: {
  readonly agentId: string;
  readonly threadId: string;
  readonly messageId: string;
  readonly delta: string;
  readonly revision: number;
}): UnnumberedUpdate => ({ ...NOTHING, agentId, threadId, revision, growth: [{ messageId, text: delta, revision }] });

const isSame = (one: unknown, other: unknown): boolean => one === other || JSON.stringify(one) === JSON.stringify(other);

const hasOnlyGrown = (before: ConversationMessage, after: ConversationMessage): boolean =>
  after.text.length > before.text.length &&
  after.text.startsWith(before.text) &&
  isSame({ ...before, text: '' }, { ...after, text: '' });

/** For a walk through the new order: whether the next message stands where it stood. */
const placesBefore = (order: readonly string[]): ((id: string) => boolean) => {
  const taken = new Set<string>();
  let next = 0;
  return (id) => {
    while (taken.has(order[next] ?? '')) next += 1;
    if (!taken.has(id) && order[next + 1] === id) {
      // The one before it has gone further down.
      taken.add(order[next] ?? '');
      next += 2;
      return true;
    }
    if (order[next] === id) next += 1;
    else taken.add(id);
    return !taken.has(id);
  };
};

/**
 * What leads from one snapshot of a chat to a later one. Messages that did not change must be the same objects in both, so that a
 * long chat costs no more than a short one.
 */
export const changesBetween = (before: ConversationSnapshot, after: ConversationSnapshot): UnnumberedUpdate => {
  const { agentId, threadId, activeTurnId, revision } = after;
  const changes = { ...structuredClone(NOTHING), agentId, threadId, activeTurnId, revision } as UnnumberedUpdate;
  const known = new Map(before.messages.map((message) => [message.id, message]));
  const isLeft = new Set(after.messages.map(({ id }) => id));
  for (const id of known.keys()) if (!isLeft.has(id)) changes.removedMessageIds.push(id);

  const standsAsBefore = placesBefore(before.messages.filter(({ id }) => isLeft.has(id)).map(({ id }) => id));
  let previous: string | null = null;
  for (const message of after.messages) {
    const { id, text } = message;
    const earlier = known.get(id);
    const isPlaced = earlier === undefined || !standsAsBefore(id);
    if (isPlaced) changes.places.push({ messageId: id, after: previous, isMoved: earlier !== undefined });
    previous = id;
    if (earlier === undefined || isPlaced) {
      // It may come from above everything that a page has read, so it is told whole.
      changes.messages.push(message);
      continue;
    }
    if (earlier === message) continue;
    if (revision > before.revision && hasOnlyGrown(earlier, message)) {
      changes.growth.push({ messageId: id, text: text.slice(earlier.text.length), revision });
    } else if (earlier.status !== 'streaming' && earlier.text === text) {
      changes.messages.push({ ...message, text: '' });
      changes.sameTexts.push(id);
    } else changes.messages.push(message);
  }
  for (const part of ['linkRecoveries', 'durableApprovals'] as const) {
    if (!isSame(before[part] ?? [], after[part] ?? [])) Object.assign(changes, { [part]: after[part] ?? [] });
  }
  return changes;
};

/** One event in the place of two that follow each other. */
export const joinChanges = (waiting: ChatUpdate, next: ChatUpdate): ChatUpdate => {
  const { firstNumber } = waiting;
  if (waiting.isCut || next.isCut) return { ...next, ...NOTHING, firstNumber, isCut: true };
  const isRemoved = new Set(next.removedMessageIds);
  const isTold = new Set(next.messages.map(({ id }) => id));
  const keepsText = new Set(next.sameTexts);
  const messages = new Map(waiting.messages.map((message) => [message.id, message]));
  const sameTexts = new Set(waiting.sameTexts);
  const growth = waiting.growth.filter(({ messageId: id }) => !isRemoved.has(id) && (!isTold.has(id) || keepsText.has(id)));
  for (const piece of next.growth) {
    const whole = sameTexts.has(piece.messageId) ? undefined : messages.get(piece.messageId);
    if (whole === undefined) growth.push(piece);
    else messages.set(whole.id, { ...whole, text: whole.text + piece.text });
  }
  for (const message of next.messages) {
    const { id } = message;
    const known = sameTexts.has(id) ? undefined : messages.get(id);
    if (!keepsText.has(id)) sameTexts.delete(id);
    else if (known === undefined) sameTexts.add(id);
    messages.set(id, keepsText.has(id) && known !== undefined ? { ...message, text: known.text } : message);
  }
  for (const id of isRemoved) {
    messages.delete(id);
    sameTexts.delete(id);
  }
  const isBack = new Set(next.places.map(({ messageId }) => messageId));
  return {
    ...waiting,
    ...next,
    firstNumber,
    growth,
    messages: [...messages.values()],
    sameTexts: [...sameTexts],
    places: [...waiting.places, ...next.places],
    removedMessageIds: [...waiting.removedMessageIds.filter((id) => !isBack.has(id)), ...isRemoved],
  };
};

/** The same event without its texts. */
export const cutChanges = (changes: ChatUpdate): ChatUpdate => ({ ...changes, ...NOTHING, isCut: true });

/** About how long the event is as text. */
export const lengthOfChanges = ({ growth, messages, places }: ChatUpdate): number =>
  [...growth, ...messages].reduce((sum, { text }) => sum + text.length + 200, 100 * places.length);
