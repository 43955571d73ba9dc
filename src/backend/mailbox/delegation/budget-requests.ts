/*
 * Keeps three kinds of rows in SQL: requests that a person decides about, made-up roots for turns
 * that no message started, and ids of stopped work. A request is stored whole as JSON with some of
 * its fields copied into columns; queries filter on the columns, while callers get what is decoded
 * from the JSON. The kinds meet through ids alone: cancelling looks up a turn's root here and then
 * marks that id as stopped. No method opens a transaction, so steps that belong together need one
 * from the caller.
 */
import { randomUUID } from 'node:crypto';
import {
  anyText,
  identifier,
  list,
  literal,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  type TypeOf,
} from '@tevu/contracts/decoder-kit';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { DELEGATION_BUDGET_STATUSES, delegationBudgetApproval } from '@tevu/contracts/ipc-approvals';
import { queuedMessageReceipt } from '@tevu/contracts/queue';
import type { DatabaseCore } from '../../database/database-core.ts';
import { requiredStringColumn } from '../../database/rows.ts';
import { readStored } from '../mailbox-state.ts';

/**
 * Applied when a row is read, not when `save` writes it. A stricter rule therefore also meets the
 * rows that are already stored.
 */
const request = record({
  requestId: identifier,
  /** Of the handoff, so that a repeated tool call asks and sends once. */
  idempotencyKey: anyText,
  rootMessageId: identifier,
  parentMessageId: identifier,
  /** The agent that asks, and where it works. */
  agentId: identifier,
  threadId: nullable(identifier),
  turnId: identifier,
  taskId: optional(identifier),
  status: oneOf(DELEGATION_BUDGET_STATUSES),
  approval: delegationBudgetApproval,
  /** Files to attach once it is allowed. */
  paths: list(anyText, INPUT_LIMITS.attachments),
  expectsReply: optional(literal(false)),
  receipt: optional(queuedMessageReceipt),
  /** What the asking agent reads about the decision. */
  resultText: optional(anyText),
  createdAt: anyText,
  updatedAt: anyText,
});
/** A handoff beyond the automatic budget of its request: a person decides. */
export interface DelegationBudgetRequest extends Readonly<TypeOf<typeof request>> {}
const delegationBudgetRequest: Rule<DelegationBudgetRequest> = request;

/** Null for `threadId` finds requests without one. */
export interface BudgetRequestFilter {
  readonly rootMessageId?: string;
  readonly agentId?: string;
  readonly threadId?: string | null;
  readonly turnId?: string;
}

/** The rows around the budget: requests for approval, roots of turns that no message started, and what was stopped. */
export class DelegationBudget {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  /**
   * Without a filter this gives the requests of all roots, oldest first. A `threadId` left out
   * sets `anyThread` to 1 and matches any thread; null sets it to 0, and `thread_id IS NULL` then
   * finds requests without a thread, which `=` would never match. `turnId` is compared after
   * decoding, because `save` writes it into the JSON and not into a column. Rows that `readStored`
   * gives nothing for are left out.
   */
  list({ rootMessageId, agentId, threadId, turnId }: BudgetRequestFilter = {}): DelegationBudgetRequest[] {
    return this.#database.connection
      .rows(
        `SELECT request_id AS id, request_json FROM delegation_budget_requests
         WHERE (:rootMessageId IS NULL OR root_message_id = :rootMessageId) AND (:agentId IS NULL OR agent_id = :agentId)
           AND (:anyThread OR thread_id IS :threadId)
         ORDER BY created_at, rowid`,
        {
          rootMessageId: rootMessageId ?? null,
          agentId: agentId ?? null,
          anyThread: threadId === undefined ? 1 : 0,
          threadId: threadId ?? null,
        },
      )
      .flatMap((row) => readStored(delegationBudgetRequest, row, 'request_json') ?? [])
      .filter((one) => turnId === undefined || one.turnId === turnId);
  }

  get(requestId: string): DelegationBudgetRequest | null {
    return this.#read('request_id = ?', requestId);
  }

  forKey(idempotencyKey: string): DelegationBudgetRequest | null {
    return this.#read('idempotency_key = ?', idempotencyKey);
  }

  /**
   * Inserts a request or updates the one with the same `requestId`. An update replaces the JSON
   * but leaves the key, root, agent, thread and creation columns as first written, so those fields
   * must stay the same for the life of a request; otherwise `list` and `forKey` would search by
   * old values.
   */
  save(one: DelegationBudgetRequest): void {
    this.#database.connection.run(
      `INSERT INTO delegation_budget_requests
         (request_id, idempotency_key, root_message_id, agent_id, thread_id, status, request_json, created_at, updated_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
       ON CONFLICT (request_id) DO UPDATE SET status = excluded.status, request_json = excluded.request_json,
         updated_at = excluded.updated_at`,
      one.requestId,
      one.idempotencyKey,
      one.rootMessageId,
      one.agentId,
      one.threadId,
      one.status,
      JSON.stringify(one),
      one.createdAt,
      one.updatedAt,
    );
  }

  /** Stands for the message that a turn of its own accord never had. */
  autonomousRoot(agentId: string, turnId: string): string {
    // The insert does nothing when the turn already has a root, so a second call drops its fresh
    // id and returns the first one. All handoffs of one turn thus share a root.
    const { connection } = this.#database;
    connection.run(
      `INSERT INTO delegation_autonomous_roots (agent_id, turn_id, root_message_id) VALUES (?, ?, ?)
       ON CONFLICT (agent_id, turn_id) DO NOTHING`,
      agentId,
      turnId,
      `autonomous:${randomUUID()}`,
    );
    // Read back instead of returning the new id, since an earlier row may have won.
    const rootMessageId = this.knownAutonomousRoot(agentId, turnId);
    if (rootMessageId === null) throw new Error('Missing delegation root.');
    return rootMessageId;
  }

  /**
   * Looks without creating, so that stopping a turn that handed nothing on leaves no root behind.
   */
  knownAutonomousRoot(agentId: string, turnId: string): string | null {
    const row = this.#database.connection.row(
      'SELECT root_message_id FROM delegation_autonomous_roots WHERE agent_id = ? AND turn_id = ?',
      agentId,
      turnId,
    );
    return row && requiredStringColumn(row, 'root_message_id');
  }

  /**
   * Also tells the two kinds of root apart: null means that the id is not one made for a turn.
   */
  autonomousAgent(rootMessageId: string): string | null {
    const row = this.#database.connection.row(
      'SELECT agent_id FROM delegation_autonomous_roots WHERE root_message_id = ?',
      rootMessageId,
    );
    return row && requiredStringColumn(row, 'agent_id');
  }

  /** A root, or "message:" and the id of a message whose turn was stopped. */
  cancelRoot(id: string): void {
    // Stopping the same id again keeps the time of the first stop.
    this.#database.connection.run(
      'INSERT INTO delegation_cancelled_roots (root_id, cancelled_at) VALUES (?, ?) ON CONFLICT (root_id) DO NOTHING',
      id,
      new Date().toISOString(),
    );
  }

  rootCancelled(id: string): boolean {
    return this.#database.connection.row('SELECT 1 FROM delegation_cancelled_roots WHERE root_id = ?', id) !== null;
  }

  /**
   * `condition` becomes part of the SQL text, so pass a fixed fragment with one placeholder and
   * give the value separately. If several rows match, the one inserted last is taken.
   */
  #read(condition: string, value: string): DelegationBudgetRequest | null {
    const row = this.#database.connection.row(
      `SELECT request_id AS id, request_json FROM delegation_budget_requests WHERE ${condition} ORDER BY rowid DESC LIMIT 1`,
      value,
    );
    return row && readStored(delegationBudgetRequest, row, 'request_json');
  }
}
