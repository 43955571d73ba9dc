import type { MessagePin } from '@tevu/contracts/conversation-snapshot';
import type { Connection } from '../database/connection.ts';
import { optionalStringColumn, requiredStringColumn } from '../database/rows.ts';

// A pin belongs to a chat: an agent's id, a channel's id, or `<agent id>:thread:<task id>`.

/** Oldest first. */
export const listMessagePins = (connection: Connection, ownerId: string): MessagePin[] =>
  connection
    .rows('SELECT message_id, preview, pinned_at FROM message_pins WHERE owner_id = ? ORDER BY pinned_at, rowid', ownerId)
    .map((row) => ({
      messageId: requiredStringColumn(row, 'message_id'),
      preview: optionalStringColumn(row, 'preview') ?? '',
      pinnedAt: requiredStringColumn(row, 'pinned_at'),
    }));

/** A message that is pinned already keeps its place. */
export const pinMessage = (connection: Connection, ownerId: string, pin: MessagePin): void => {
  connection.run(
    `INSERT INTO message_pins (owner_id, message_id, preview, pinned_at) VALUES (?, ?, ?, ?)
     ON CONFLICT (owner_id, message_id) DO UPDATE SET preview = excluded.preview`,
    ownerId,
    pin.messageId,
    pin.preview,
    pin.pinnedAt,
  );
};

export const unpinMessage = (connection: Connection, ownerId: string, messageId: string): void => {
  connection.run('DELETE FROM message_pins WHERE owner_id = ? AND message_id = ?', ownerId, messageId);
};

export const deleteMessagePins = (connection: Connection, ownerId: string): void => {
  connection.run('DELETE FROM message_pins WHERE owner_id = ?', ownerId);
};
