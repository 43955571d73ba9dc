import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationPage, ConversationSnapshot, PageAnchor } from '@tevu/contracts/conversation-snapshot';
import type { AgentQueueSnapshot, QueueHold } from '@tevu/contracts/queue';
import type { MarkerExclusions } from '@tevu/contracts/team-protocol/markers';
import type { DatabaseCore } from '../database/database-core.ts';
import type { MailboxStore } from '../mailbox/mailbox-store.ts';
import type { RoutineScheduler } from '../neighbours/routines.ts';
import { isSameContent } from './content.ts';
import type { ConversationQueries } from './conversation-queries.ts';
import type { ConversationRuntime, SnapshotParts } from './conversation-runtime.ts';
import { sortConversationMessages } from './display-order.ts';
import { byId, hasUnfinishedDelivery, isUnfinished } from './live-conversation.ts';

export interface SyncPorts {
  readonly database: DatabaseCore;
  readonly runtime: ConversationRuntime;
  readonly queries: ConversationQueries;
  readonly mailbox: MailboxStore;
  readonly routines: () => RoutineScheduler;
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown, agentId: string) => void;
  /** What outside of the agent holds its queue up. */
  readonly queueHold: (agentId: string) => QueueHold | null;
  /** The messages of teammates that a text is made of; null for any other text. */
  readonly teammatePrompts: (text: string) => readonly { readonly messageId: string; readonly text: string }[] | null;
  readonly partsOf: (agentId: string, threadId: string) => SnapshotParts;
}

/** Shows the mailbox in the chats: what people, agents and routines sent, and what became of it. */
export class MailboxSync {
  readonly #ports: SyncPorts;
  /** Agents that had unfinished messages when their queue was last shown. */
  readonly #busy = new Set<string>();

  constructor(ports: SyncPorts) {
    this.#ports = ports;
  }

  /** After every change of the mailbox that people must see: shows the agent's queue, then every chat in which it can be seen. */
  emitQueue(agentId: string): void {
    this.#ports.database.afterCommit(() => this.#emitQueue(agentId));
  }

  queueSnapshot(agentId: string): AgentQueueSnapshot {
    const queue = this.#ports.mailbox.listQueue(agentId);
    const hold = queue.deliveries.some(({ status }) => status === 'queued') ? this.#ports.queueHold(agentId) : null;
    return hold === null ? queue : { ...queue, hold };
  }

  /** Brings the agent's messages and reactions into the snapshot of its own chat, and answers whether that changed it. */
  syncMailboxMessages(snapshot: ConversationSnapshot): boolean {
    const { runtime, queries, mailbox } = this.#ports;
    const { agentId, threadId, messages } = snapshot;
    if (threadId !== null && runtime.isExecutionThread(threadId)) return false;
    const mail = mailbox.conversationMessages(agentId);
    const mailIds = byId(mail);
    const received = new Map(
      mail.flatMap(({ exchange, text }) => (exchange?.direction === 'incoming' ? [[exchange.messageId, text]] : [])),
    );
    const isCopy = ({ id, author, delivery, exchange, text }: ConversationMessage) => {
      if (delivery !== undefined || mailIds.has(id)) return false;
      if (exchange?.direction === 'incoming') return received.has(exchange.messageId);
      if (author !== 'user' || received.size === 0) return false;
      // What the agent's program remembers of a turn that teammates began, with no word of the person's own.
      const prompts = this.#ports.teammatePrompts(text) ?? [];
      return prompts.length > 0 && prompts.every((prompt) => received.get(prompt.messageId) === prompt.text);
    };
    const shown = messages.filter((message) => !isCopy(message));
    const shownIds = byId(shown);
    const others = mail.filter(({ id }) => !shownIds.has(id));
    // What the chat has already, but not in memory, stands further up.
    const further = queries.storedMessageIds(
      threadId,
      others.filter((message) => !hasUnfinishedDelivery(message)).map(({ id }) => id),
    );
    const reactions = mailbox.reactionsFor(agentId);
    const next = [
      ...shown.map((message) => mailIds.get(message.id) ?? message),
      ...others.filter(({ id }) => !further.has(id)),
    ].map((message) => withReactions(message, reactions.get(message.id)));
    const isSame = next.length === messages.length && next.every((message, index) => isSameContent(message, messages[index]));
    if (isSame) return false;
    // Messages that stay as they are stay the same objects.
    messages.splice(
      0,
      messages.length,
      ...next.map((message) => {
        const known = shownIds.get(message.id);
        return known !== undefined && isSameContent(known, message) ? known : message;
      }),
    );
    sortConversationMessages(messages);
    return true;
  }

  /** Brings one delivery's turn and mark into the snapshot. In a side thread the message itself comes with its turn. */
  syncDeliveryMessage(snapshot: ConversationSnapshot, deliveryId: string): void {
    const { mailbox, runtime } = this.#ports;
    const delivered = mailbox.conversationDelivery(deliveryId);
    if (delivered === null) return;
    const message = snapshot.messages.find(({ id }) => id === deliveryId);
    if (message === undefined) {
      const added =
        snapshot.threadId !== null && runtime.isTaskThread(snapshot.threadId) && mailbox.conversationMessage(deliveryId);
      if (!added) return;
      snapshot.messages.push(added);
      sortConversationMessages(snapshot.messages);
      return;
    }
    message.delivery = delivered.delivery;
    if (delivered.turnId === null) delete message.turnId;
    else message.turnId = delivered.turnId;
  }

  /** A page for people: with the newest mail, and with today's places in the queue. */
  readConversationPage(
    agentId: string,
    threadId: string | null,
    anchor?: PageAnchor,
    count?: number,
    exclusions?: MarkerExclusions,
  ): ConversationPage {
    const { runtime, queries, partsOf } = this.#ports;
    if (anchor?.type !== 'before' && threadId !== null && !runtime.isExecutionThread(threadId)) this.#updateChat(agentId);
    const page = queries.readConversationPage(agentId, threadId, anchor, count, exclusions);
    this.refreshQueuePositions(page.messages);
    return threadId === null ? page : { ...page, ...partsOf(agentId, threadId) };
  }

  /** Stored messages may name an old place: a move in the queue is not written to them. */
  refreshQueuePositions(messages: readonly ConversationMessage[]): void {
    const queued = messages
      .flatMap(({ delivery, exchange }) => [...(delivery ? [delivery] : []), ...(exchange?.deliveries ?? [])])
      .filter(({ status }) => status === 'queued');
    if (queued.length === 0) return;
    const positions = this.#ports.mailbox.queuedPositions();
    for (const delivery of queued) delivery.position = positions.get(delivery.id) ?? delivery.position;
  }

  /** Tries once more, after what runs now, to mark the turn's deliveries as running and to show them. */
  retryDeliveryReconciliation(agentId: string, turnId?: string, deliveryIds: readonly string[] = []): void {
    queueMicrotask(() => {
      const { runtime, emitError } = this.#ports;
      try {
        if (turnId !== undefined && runtime.snapshotWithTurn(agentId, turnId) !== null) {
          this.#markRunning(agentId, turnId, deliveryIds);
        }
        this.emitQueue(agentId);
      } catch (failure) {
        emitError('delivery_reconciliation_pending', failure, agentId);
      }
    });
  }

  #emitQueue(agentId: string): void {
    const { runtime, emit } = this.#ports;
    const queue = this.queueSnapshot(agentId);
    const routines = this.#ports.routines();
    const changedRuns = queue.deliveries.filter((delivery) => routines.reconcileDelivery(delivery));
    emit({ type: 'queue-changed', snapshot: queue });
    if (changedRuns.length > 0) routines.stateChanged(agentId);
    const isBusy = queue.deliveries.some(isUnfinished);
    if (isBusy || this.#busy.has(agentId) || runtime.loadedSnapshot(agentId) !== null) this.#updateChat(agentId);
    if (isBusy) this.#busy.add(agentId);
    else this.#busy.delete(agentId);
    for (const senderId of this.#sendersShowing(agentId, queue)) this.#updateChat(senderId);
  }

  #markRunning(agentId: string, turnId: string, deliveryIds: readonly string[]): void {
    const { mailbox } = this.#ports;
    mailbox.latchMixedBatch(turnId, deliveryIds);
    for (const deliveryId of deliveryIds) {
      const delivery = mailbox.getDelivery(deliveryId)?.delivery;
      if (delivery?.recipientAgentId === agentId && delivery.status === 'starting' && delivery.turnId === null) {
        mailbox.markRunning(deliveryId, turnId);
      }
    }
  }

  #updateChat(agentId: string): void {
    const { runtime } = this.#ports;
    if (!runtime.isKnownAgent(agentId)) return;
    const snapshot = runtime.ensureSnapshot(agentId);
    if (this.syncMailboxMessages(snapshot)) runtime.emitConversation(snapshot, 'conversation.mailbox-reconciled');
  }

  /** Agents whose chat in memory shows that something they sent to this one has not ended, or lacks a new message. */
  #sendersShowing(agentId: string, queue: AgentQueueSnapshot): string[] {
    const sent = new Map<string, string[]>();
    for (const { sender, messageId, ...delivery } of queue.deliveries) {
      if (sender.kind === 'agent' && isUnfinished(delivery)) {
        sent.set(sender.agentId, [...(sent.get(sender.agentId) ?? []), messageId]);
      }
    }
    return this.#ports.runtime
      .ownSnapshots()
      .filter((snapshot) => {
        const waits = ({ exchange }: ConversationMessage) =>
          exchange?.direction === 'outgoing' &&
          exchange.deliveries.some((one) => one.recipientAgentId === agentId && isUnfinished(one));
        const lacks = (messageId: string) => !snapshot.messages.some(({ id }) => id === messageId);
        return snapshot.agentId !== agentId && (snapshot.messages.some(waits) || (sent.get(snapshot.agentId) ?? []).some(lacks));
      })
      .map((snapshot) => snapshot.agentId);
  }
}

const withReactions = (message: ConversationMessage, reactions: ConversationMessage['reactions']): ConversationMessage => {
  const { reaction: _reaction, reactions: _reactions, ...rest } = message;
  if (reactions === undefined) return rest;
  const own = reactions.find(({ actor }) => actor.kind === 'user');
  return { ...rest, reactions, reaction: own?.emoji ?? null };
};
