/** The form in which the pages of this computer hear of agents: a chat by its changes, and of each state only the newest. */
import type { AgentEvent, AgentEventOf, ScopedAgentEvent } from '@tevu/contracts/agent-events';
import {
  changesBetween,
  changesOfDelta,
  cutChanges,
  joinChanges,
  lengthOfChanges,
  type UnnumberedChanges,
} from '@tevu/contracts/conversation-changes';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import type { EventOptions, Joining } from '@tevu/shell/page-queue';

type Changed = AgentEventOf<'conversation-changed'>;

/** Tells pages of chats by what has changed in them. */
export class ChatEvents {
  readonly #knownBefore: (snapshot: ConversationSnapshot) => ConversationSnapshot | null;
  /** By document and chat, the number of the last event. */
  readonly #numbers = new WeakMap<object, Map<string, number>>();

  /** `knownBefore` answers what pages knew of a chat before they were told a snapshot. */
  constructor(knownBefore: (snapshot: ConversationSnapshot) => ConversationSnapshot | null) {
    this.#knownBefore = knownBefore;
  }

  /** The event as pages get it, but for its number. */
  forPages(event: AgentEvent): AgentEvent {
    if (event.type === 'conversation-delta') return withoutNumber(changesOfDelta(event));
    if (event.type !== 'conversation') return event;
    const before = this.#knownBefore(event.snapshot);
    return before === null ? event : withoutNumber(changesBetween(before, event.snapshot));
  }

  /** The event with its number among those of its chat that go to one document of a page. */
  numbered(event: AgentEvent, document: object): AgentEvent {
    if (event.type !== 'conversation-changed') return event;
    const numbers = this.#numbers.get(document) ?? new Map<string, number>();
    this.#numbers.set(document, numbers);
    const key = `${event.agentId}:${event.threadId}`;
    const number = (numbers.get(key) ?? 0) + 1;
    numbers.set(key, number);
    return { ...event, number, firstNumber: number };
  }
}

const withoutNumber = (changes: UnnumberedChanges): Changed => ({
  type: 'conversation-changed',
  ...changes,
  number: 0,
  firstNumber: 0,
});

const joinChats: Omit<Joining<ScopedAgentEvent>, 'key'> = {
  join: (waiting, next) => withChat(next, joinChanges(chatOf(waiting), chatOf(next))),
  length: (value) => lengthOfChanges(chatOf(value)),
  cut: (value) => withChat(value, cutChanges(chatOf(value))),
};
const chatOf = ({ event }: ScopedAgentEvent): Changed => event as Changed;
const withChat = (scoped: ScopedAgentEvent, changes: Omit<Changed, 'type'>): ScopedAgentEvent => ({
  ...scoped,
  event: { ...changes, type: 'conversation-changed' },
});
const takeNewest: Omit<Joining<ScopedAgentEvent>, 'key'> = { join: (_waiting, next) => next };

/** What a step of a turn becomes is told in its own place. */
const joinProgress: Omit<Joining<ScopedAgentEvent>, 'key'> = {
  join: ({ event: waiting }, next) => {
    const stepOf = (event: AgentEvent) => (event.type === 'turn-progress' ? event.step?.itemId : undefined);
    return stepOf(waiting) !== undefined && stepOf(waiting) === stepOf(next.event) ? next : null;
  },
};

/** What the event may do while its page is busy. Whatever is not named here reaches every page as it is. */
export const optionsOf = (event: AgentEvent): EventOptions<ScopedAgentEvent> | undefined => {
  const { type } = event;
  switch (type) {
    case 'conversation-changed':
      return joining(event.agentId, `${type}:${event.threadId}`, joinChats);
    case 'turn-progress':
      return joining(event.agentId, `${type}:${event.turnId}`, joinProgress);
    case 'agent-tasks-changed':
    case 'queue-changed':
      return joining(event.snapshot.agentId, type, takeNewest);
    case 'background-work-changed':
      return joining(event.agentId, `${type}:${event.threadId}`, takeNewest);
    case 'agents-changed':
    case 'hidden-agents-changed':
    case 'runtime-snapshot':
    case 'sidebar-layout-changed':
    case 'status':
    case 'usage-changed':
      return { joining: { key: type, ...takeNewest } };
    case 'turn-started':
    case 'turn-completed':
      return { subject: event.agentId };
    default:
      return undefined;
  }
};

const joining = (agentId: string, key: string, how: Omit<Joining<ScopedAgentEvent>, 'key'>): EventOptions<ScopedAgentEvent> => ({
  subject: agentId,
  joining: { key: `${agentId}:${key}`, ...how },
});
