import type { MailboxRows } from './mailbox-rows.ts';
import type { MailboxState } from './mailbox-state.ts';
import { isStarted, type Mail } from './records.ts';
import { isOwnerTyped, type MailViews } from './views.ts';

/** What a person chose to start with a message, as the service of that work captured it. */
export interface ChatStart {
  readonly threadId: string;
  /** Tells the text that the person sent from a later one. */
  readonly messageVersion: string;
  readonly action: { readonly isAuthorCurrent: () => boolean };
}
export interface ChatStartSource extends ChatStart {
  readonly messageId: string;
  readonly deliveryId: string;
}

/** Turns whose input did not all come from the owner's keyboard. Older ones are told by the marks of their deliveries. */
const REMEMBERED_TURNS = 2048;

/**
 * Some tools act in the owner's own name. They may do so only in a turn whose whole input the owner typed in a window of
 * this computer, so a turn is marked for good before anything else joins it.
 */
export interface AttendedTurns {
  /** Before the first delivery of a starting batch is marked as running. */
  latchMixedBatch(turnId: string, deliveryIds: readonly string[]): void;
  turnTookUnattendedSteer(turnId: string): boolean;
  /** The one message that the turn's tools may act for. */
  chatTaskStartSource(agentId: string, turnId: string): ChatStartSource | null;
}

export class TurnAttendance implements AttendedTurns {
  readonly #state: MailboxState;
  readonly #views: MailViews;
  readonly #unattended = new Set<string>();
  /** By message, in memory only: a restart grants nothing. */
  readonly #sources = new Map<string, ChatStartSource>();
  readonly #uncertainTurns = new Map<string, Set<string>>();

  constructor(state: MailboxState, views: MailViews) {
    this.#state = state;
    this.#views = views;
  }

  latchMixedBatch(turnId: string, deliveryIds: readonly string[]): void {
    const unattended = deliveryIds.find((id) => !this.#isOwnerTyped(this.#state.mail(id)));
    if (unattended === undefined) return;
    this.#state.write('turn.unattended', (rows) => this.join(rows, this.#state.mail(unattended), turnId));
  }

  /** One more delivery joins the turn. */
  join(rows: MailboxRows, joining: Mail | null, turnId: string): void {
    if (this.#isOwnerTyped(joining) && !this.turnTookUnattendedSteer(turnId)) return;
    this.#unattended.add(turnId);
    const [oldest] = this.#unattended;
    if (this.#unattended.size > REMEMBERED_TURNS && oldest !== undefined) this.#unattended.delete(oldest);
    // All of them: one that goes back to the queue continues the same work in another turn.
    const ofTurn = [...this.#state.open.all()].filter(({ delivery }) => delivery.turnId === turnId && isStarted(delivery));
    for (const { delivery, message } of joining === null ? ofTurn : [...ofTurn, joining]) {
      if (delivery.mixedTurn !== true) rows.putDelivery({ delivery: { ...delivery, mixedTurn: true }, message });
    }
  }

  turnTookUnattendedSteer(turnId: string): boolean {
    return (
      this.#unattended.has(turnId) ||
      this.#state.mails('WHERE delivery.turn_id = ?', turnId).some(({ delivery }) => delivery.mixedTurn === true)
    );
  }

  chatTaskStartSource(agentId: string, turnId: string): ChatStartSource | null {
    const mail = this.#state.open.of(agentId);
    // The turn's input is not complete while something still starts in the chat.
    if (mail.some(({ delivery, message }) => delivery.status === 'starting' && message.taskId === undefined)) return null;
    const [only, ...others] = this.#state.mailOfTurn(agentId, turnId);
    if (only === undefined || others.length > 0) return null;
    const { id, messageId, status, steeredAt, resumeAfterUsageLimit } = only.delivery;
    if (status !== 'running' || steeredAt !== undefined || resumeAfterUsageLimit !== undefined) return null;
    const source = this.#sources.get(messageId);
    return source?.deliveryId === id && this.#uncertainTurns.get(messageId)?.has(turnId) !== true ? source : null;
  }

  keepSource(source: ChatStartSource): void {
    this.#sources.set(source.messageId, source);
  }

  forgetSource(messageId: string): void {
    this.#sources.delete(messageId);
    this.#uncertainTurns.delete(messageId);
  }

  /** The program may have the input of a turn that was taken back. */
  doubtSource({ delivery }: Mail, turnId: string): void {
    if (this.#sources.get(delivery.messageId)?.deliveryId !== delivery.id) return;
    const turns = this.#uncertainTurns.get(delivery.messageId) ?? new Set();
    this.#uncertainTurns.set(delivery.messageId, turns.add(turnId));
  }

  #isOwnerTyped(mail: Mail | null): boolean {
    return isOwnerTyped(this.#views.context(mail));
  }
}
