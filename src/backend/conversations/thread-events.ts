import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import type { Connection } from '../database/connection.ts';
import { deleteReceiptsOf } from '../database/event-history.ts';
import { requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';

/** The event of a change that nobody gave a name. A later one may take its place. */
export const CONVERSATION_UPDATED = 'conversation.updated';

/** What an event of a changed conversation holds. */
export interface ConversationUpdate {
  readonly changedMessages: readonly ConversationMessage[];
  readonly removedMessageIds: readonly string[];
  readonly activeTurnId: string | null;
  readonly detail?: EventDetail;
}
/** The rows of a turn that has ended hold its messages, so its event only names them. */
export const TURN_COMPLETED = 'turn.completed';
export const payloadOf = (eventType: string, update: ConversationUpdate): object => {
  if (eventType !== TURN_COMPLETED) return update;
  const { changedMessages, ...rest } = update;
  return { changedMessageIds: changedMessages.map(({ id }) => id), ...rest };
};
export type EventDetail = Readonly<Record<string, unknown>>;

export const generatedCommandId = (eventType: string): string => `conversation:${eventType}:${crypto.randomUUID()}`;
const GENERATED_COMMAND = /^conversation:.+:[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

export const activityIdOf = (sequence: number): string => `conversation-event:${sequence}`;

const deleteEvent = (connection: Connection, sequence: number, commandId: string): void => {
  connection.run('DELETE FROM projection_thread_activities WHERE activity_id = ?', activityIdOf(sequence));
  connection.run('DELETE FROM orchestration_events WHERE sequence = ?', sequence);
  deleteReceiptsOf(connection, [commandId]);
};

const STREAMED = '{"streamedMessage":';
/** Deletes an event that held nothing but one growing message: only the newest one of a message stays. */
export const deleteStreamedEvent = (connection: Connection, sequence: number): void => {
  const event = connection.row(
    'SELECT command_id FROM orchestration_events WHERE sequence = ? AND substr(payload_json, 1, length(?)) = ?',
    sequence,
    STREAMED,
    STREAMED,
  );
  if (event !== null) deleteEvent(connection, sequence, requiredStringColumn(event, 'command_id'));
};

/** Deletes the thread's event before this one when this one says everything that it said. */
export const deleteReplacedUpdate = (
  connection: Connection,
  threadId: string,
  sequence: number,
  update: ConversationUpdate,
): void => {
  const previous = connection.row(
    `SELECT sequence, command_id, event_type, payload_json FROM orchestration_events
     WHERE aggregate_type = 'thread' AND aggregate_id = ? AND sequence < ? ORDER BY sequence DESC LIMIT 1`,
    threadId,
    sequence,
  );
  if (previous?.event_type !== CONVERSATION_UPDATED) return;
  const commandId = requiredStringColumn(previous, 'command_id');
  // Any other command can come again, and must then find that it has run.
  if (!GENERATED_COMMAND.test(commandId)) return;
  if (!isReplaced(JSON.parse(requiredStringColumn(previous, 'payload_json')), update)) return;
  deleteEvent(connection, requiredNumberColumn(previous, 'sequence'), commandId);
};

const isReplaced = (previous: unknown, { changedMessages, activeTurnId }: ConversationUpdate): boolean =>
  isDynamicRecord(previous) &&
  previous.activeTurnId === activeTurnId &&
  Array.isArray(previous.removedMessageIds) &&
  previous.removedMessageIds.length === 0 &&
  Array.isArray(previous.changedMessages) &&
  previous.changedMessages.every((earlier: unknown, index) => {
    const message = changedMessages[index];
    return (
      isDynamicRecord(earlier) &&
      message !== undefined &&
      earlier.id === message.id &&
      earlier.author === message.author &&
      (message.delivery !== undefined || earlier.createdAt === message.createdAt) &&
      Object.keys(earlier).every((key) => message[key as keyof ConversationMessage] !== undefined)
    );
  });
