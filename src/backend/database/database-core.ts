import { randomUUID } from 'node:crypto';
import type { Connection, Synchronous } from './connection.ts';
import { type DatabaseOptions, databasePath, demandCheck, openDatabase } from './open-database.ts';
import { requiredStringColumn } from './rows.ts';

export interface OrchestrationEventInput {
  readonly aggregateType: string;
  readonly aggregateId: string;
  readonly eventType: string;
  /** ISO-8601 in UTC; now when absent. */
  readonly occurredAt?: string;
  /** Any JSON value. */
  readonly payload: unknown;
}

export interface DatabaseHooks {
  /** Hears how long each transaction took, and each statement outside of one. */
  readonly onRequest: (durationMs: number) => void;
  /** Hears once that the file is damaged. From then on nothing is written, and the next start checks it. */
  readonly onDamage: () => void;
}
const NO_HOOKS: DatabaseHooks = { onRequest: () => {}, onDamage: () => {} };

/**
 * The main database `tevu.db`: the one connection that every store uses, and the write path of the event log.
 *
 * Every operation is synchronous, so nothing else runs between the begin and the commit of a transaction.
 */
export class DatabaseCore {
  protected readonly options: DatabaseOptions;
  readonly #hooks: DatabaseHooks;
  #connection: Connection | null = null;

  constructor(options: DatabaseOptions, hooks: DatabaseHooks = NO_HOOKS) {
    this.options = options;
    this.#hooks = hooks;
  }

  get userDataPath(): string {
    return this.options.userDataPath;
  }

  /** Opened, and upgraded where needed, at the first access. It can change after a close, so keep it in no field. */
  get connection(): Connection {
    if (this.#connection === null) {
      this.#connection = openDatabase(this.options);
      this.#connection.onRequest = this.#hooks.onRequest;
      this.#connection.onDamage = this.#hooks.onDamage;
    }
    return this.#connection;
  }

  close(): void {
    const connection = this.#connection;
    this.#connection = null;
    connection?.close();
    if (connection?.isDamaged) demandCheck(databasePath(this.userDataPath));
  }

  /** All of the body's writes, or none; joins an open transaction in a savepoint. */
  transaction<Result>(work: (connection: Connection) => Synchronous<Result>): Result {
    return this.connection.transaction(work);
  }

  /** Publishes memory once the outermost transaction has committed, never after a rollback. Outside of one: at once. */
  afterCommit(publish: () => void): void {
    this.connection.afterCommit(publish);
  }

  /** Takes memory back when the rows written so far are undone; the newest change first. */
  afterRollback(undo: () => void): void {
    this.connection.afterRollback(undo);
  }

  /**
   * Appends the command's events, lets `project` write the rows that follow from them, and keeps a receipt, all in one
   * transaction. A command that has a receipt runs nothing again and answers what it answered first, as JSON keeps it.
   */
  dispatch<Result>(
    commandId: string,
    events: readonly OrchestrationEventInput[],
    project: (connection: Connection, sequences: readonly number[]) => Synchronous<Result>,
  ): Result {
    const receipt = this.#receipt(commandId);
    if (receipt !== null) return JSON.parse(receipt);
    return this.transaction((connection) => {
      const sequences = events.map((event) => append(connection, commandId, event));
      const result = project(connection, sequences);
      // The command may have erased its own history; without an event it must be able to run again.
      if (connection.row('SELECT 1 FROM orchestration_events WHERE command_id = ? LIMIT 1', commandId) !== null) {
        connection.run(
          `INSERT INTO orchestration_command_receipts (command_id, accepted_at, first_sequence, last_sequence, result_json)
           VALUES (?, ?, ?, ?, ?)`,
          commandId,
          new Date().toISOString(),
          sequences.at(0) ?? 0,
          sequences.at(-1) ?? 0,
          JSON.stringify(result ?? null),
        );
      }
      return result;
    });
  }

  /** What the command answered, or undefined when it has no receipt. */
  commandResult(commandId: string): unknown {
    const receipt = this.#receipt(commandId);
    return receipt === null ? undefined : JSON.parse(receipt);
  }

  deleteEventsAndReceipt(commandId: string): void {
    this.transaction((connection) => {
      connection.run('DELETE FROM orchestration_events WHERE command_id = ?', commandId);
      connection.run('DELETE FROM orchestration_command_receipts WHERE command_id = ?', commandId);
    });
  }

  #receipt(commandId: string): string | null {
    const row = this.connection.row('SELECT result_json FROM orchestration_command_receipts WHERE command_id = ?', commandId);
    return row && requiredStringColumn(row, 'result_json');
  }
}

const append = (connection: Connection, commandId: string, event: OrchestrationEventInput): number =>
  connection.run(
    `INSERT INTO orchestration_events
       (event_id, command_id, aggregate_type, aggregate_id, event_type, occurred_at, payload_json)
     VALUES (?, ?, ?, ?, ?, ?, ?)`,
    randomUUID(),
    commandId,
    event.aggregateType,
    event.aggregateId,
    event.eventType,
    event.occurredAt ?? new Date().toISOString(),
    JSON.stringify(event.payload ?? null),
  ).lastInsertRowid;
