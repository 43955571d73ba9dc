import type { Connection } from './connection.ts';

/**
 * Forgets the commands that have no event left, so that each of them would run again. One key at a time: the receipts grow
 * without limit, and hot write paths call this.
 */
export const deleteReceiptsOf = (connection: Connection, commandIds: readonly string[]): void => {
  for (const commandId of commandIds) {
    connection.run(
      `DELETE FROM orchestration_command_receipts
       WHERE command_id = :commandId AND NOT EXISTS (SELECT 1 FROM orchestration_events WHERE command_id = :commandId)`,
      { commandId },
    );
  }
};

/** Deletes every event of the aggregates, and the receipts of the commands that wrote them. */
export const deleteAggregateHistory = (connection: Connection, aggregateType: string, aggregateIds: readonly string[]): void => {
  for (const aggregateId of aggregateIds) {
    connection.run(
      `DELETE FROM orchestration_command_receipts WHERE command_id IN
         (SELECT command_id FROM orchestration_events WHERE aggregate_type = ? AND aggregate_id = ?)`,
      aggregateType,
      aggregateId,
    );
    connection.run('DELETE FROM orchestration_events WHERE aggregate_type = ? AND aggregate_id = ?', aggregateType, aggregateId);
  }
};
