import type { DatabaseSync, SQLInputValue, SQLOutputValue, StatementResultingChanges } from 'node:sqlite';
import { sourceText } from '@tevu/i18n/source-text';
import { type Effect, isEffect } from 'effect/Effect';
import { DamagedDatabaseError, explainStorageFailure } from './storage-failures.ts';

export type DatabaseRow = Record<string, SQLOutputValue>;

/** The values of a statement's placeholders: one for each `?`, or one record for the named ones (`:name`). */
export type StatementValues = SQLInputValue[] | [Record<string, SQLInputValue>];

interface Statement {
  run(...values: StatementValues): StatementResultingChanges;
  get(...values: StatementValues): DatabaseRow | undefined;
  all(...values: StatementValues): DatabaseRow[];
  iterate(...values: StatementValues): Iterable<DatabaseRow>;
}

type Asynchronous = PromiseLike<unknown> | Effect<unknown, unknown, unknown> | Iterator<unknown, unknown, unknown>;

/** Whatever a transaction may answer: a body that pauses between two statements would let a stranger's write join it. */
export type Synchronous<Result> = Result extends Asynchronous ? never : Result;

type MemoryEffect = () => void;

interface OpenTransaction {
  readonly commitEffects: MemoryEffect[];
  readonly rollbackEffects: MemoryEffect[];
}

const TRANSACTION_CONTROL = /^\s*(?:BEGIN|COMMIT|END|ROLLBACK|SAVEPOINT|RELEASE)\b/i;

const isAsynchronous = (result: unknown): boolean =>
  isEffect(result) ||
  (typeof result === 'object' &&
    result !== null &&
    (('then' in result && typeof result.then === 'function') || ('next' in result && typeof result.next === 'function')));

const publishAll = (effects: readonly MemoryEffect[]): void => {
  const failures: unknown[] = [];
  for (const effect of effects) {
    try {
      effect();
    } catch (failure) {
      failures.push(failure);
    }
  }
  if (failures.length === 1) throw failures[0];
  if (failures.length > 1) throw new AggregateError(failures, sourceText('error.agent.commitEffectsFailed'));
};

/** One SQLite connection with its prepared statements, and the only owner of its transactions. */
export class Connection {
  readonly #database: DatabaseSync;
  readonly #reportUndoFailure: (failure: unknown) => void;
  readonly #statements = new Map<string, Statement>();
  /** Hears how long each transaction took, and each statement outside of one. */
  onRequest: (durationMs: number) => void = () => {};
  /** Hears once that the file is damaged. From then on nothing is written. */
  onDamage: () => void = () => {};
  #open: OpenTransaction | null = null;
  #isDamaged = false;

  /** `reportUndoFailure` hears what went wrong while a failure that is already on its way to the caller was being undone. */
  constructor(database: DatabaseSync, reportUndoFailure: (failure: unknown) => void) {
    this.#database = database;
    this.#reportUndoFailure = reportUndoFailure;
  }

  get isTransaction(): boolean {
    return this.#open !== null;
  }

  get isDamaged(): boolean {
    return this.#isDamaged;
  }

  /** Runs one statement that writes. Outside a transaction it commits at once. */
  run(sql: string, ...values: StatementValues): { changes: number; lastInsertRowid: number } {
    this.#assertWritable();
    const { changes, lastInsertRowid } = this.#timed(() => this.#statement(sql).run(...values));
    return { changes: Number(changes), lastInsertRowid: Number(lastInsertRowid) };
  }

  /** The first row, or null. */
  row(sql: string, ...values: StatementValues): DatabaseRow | null {
    return this.#timed(() => this.#statement(sql).get(...values)) ?? null;
  }

  rows(sql: string, ...values: StatementValues): DatabaseRow[] {
    return this.#timed(() => this.#statement(sql).all(...values));
  }

  /** For more rows than should be in memory at once. */
  *iterate(sql: string, ...values: StatementValues): Iterable<DatabaseRow> {
    try {
      // A kept statement would start again when the same text runs inside the loop.
      yield* this.#prepare(sql).iterate(...values);
    } catch (failure) {
      throw this.#explain(failure);
    }
  }

  /** Runs a text of several statements without values: table definitions and settings. */
  execute(sql: string): void {
    this.#assertWritable();
    this.#explained(() => this.#database.exec(sql));
  }

  /**
   * All of the body's writes, or none. A call made inside the body joins it in a savepoint: when that call fails and its
   * caller goes on, only the rows of that call are undone.
   */
  transaction<Result>(work: (connection: Connection) => Synchronous<Result>): Result {
    return this.#open === null ? this.#own(work) : this.#join(this.#open, work);
  }

  /** Publishes memory once the outermost transaction has committed, never after a rollback. Outside of one: at once. */
  afterCommit(publish: MemoryEffect): void {
    if (this.#open === null) publish();
    else this.#open.commitEffects.push(publish);
  }

  /** Takes memory back when the rows written so far are undone; the newest change first. */
  afterRollback(undo: MemoryEffect): void {
    this.#open?.rollbackEffects.push(undo);
  }

  close(): void {
    this.#database.close();
  }

  #own<Result>(work: (connection: Connection) => Synchronous<Result>): Result {
    this.#assertWritable();
    const open: OpenTransaction = { commitEffects: [], rollbackEffects: [] };
    const result = this.#timed(() => this.#commit(open, work));
    publishAll(open.commitEffects);
    return result;
  }

  #commit<Result>(open: OpenTransaction, work: (connection: Connection) => Synchronous<Result>): Result {
    this.#database.exec('BEGIN IMMEDIATE');
    this.#open = open;
    try {
      const result = this.#resultOf(work);
      this.#database.exec('COMMIT');
      this.#open = null;
      return result;
    } catch (failure) {
      this.#open = null;
      this.#undo('ROLLBACK', open.rollbackEffects);
      throw failure;
    }
  }

  #explained<Result>(request: () => Result): Result {
    try {
      return request();
    } catch (failure) {
      throw this.#explain(failure);
    }
  }

  #explain(failure: unknown): unknown {
    const explained = explainStorageFailure(failure, this.#database.isOpen ? this.#database.location() : null);
    if (explained instanceof DamagedDatabaseError && !this.#isDamaged) {
      this.#isDamaged = true;
      this.onDamage();
    }
    return explained;
  }

  #timed<Result>(request: () => Result): Result {
    if (this.#open !== null) return this.#explained(request);
    const start = performance.now();
    try {
      return this.#explained(request);
    } finally {
      this.onRequest(performance.now() - start);
    }
  }

  #join<Result>(open: OpenTransaction, work: (connection: Connection) => Synchronous<Result>): Result {
    this.#assertWritable();
    const commitEffects = open.commitEffects.length;
    const rollbackEffects = open.rollbackEffects.length;
    this.#database.exec('SAVEPOINT joined');
    try {
      const result = this.#resultOf(work);
      this.#database.exec('RELEASE joined');
      return result;
    } catch (failure) {
      open.commitEffects.length = commitEffects;
      this.#undo('ROLLBACK TO joined; RELEASE joined', open.rollbackEffects.splice(rollbackEffects));
      throw failure;
    }
  }

  #resultOf<Result>(work: (connection: Connection) => Synchronous<Result>): Synchronous<Result> {
    const result = work(this);
    if (isAsynchronous(result)) throw new TypeError('The body of a database transaction must be synchronous.');
    return result;
  }

  #undo(rollback: string, effects: readonly MemoryEffect[]): void {
    const undoRows = () => {
      if (this.#database.isTransaction) this.#database.exec(rollback);
    };
    for (const effect of [undoRows, ...effects.toReversed()]) {
      try {
        effect();
      } catch (failure) {
        this.#reportUndoFailure(failure);
      }
    }
  }

  #statement(sql: string): Statement {
    let statement = this.#statements.get(sql);
    if (statement === undefined) {
      statement = this.#prepare(sql);
      this.#statements.set(sql, statement);
    }
    return statement;
  }

  #prepare(sql: string): Statement {
    if (TRANSACTION_CONTROL.test(sql)) throw new TypeError('Transactions are opened with transaction(), never by a statement.');
    return this.#database.prepare(sql) as Statement;
  }

  /** On a full disk, and on some other failures, SQLite ends the transaction itself; later writes would then commit alone. */
  #assertWritable(): void {
    if (this.#isDamaged) throw new DamagedDatabaseError();
    if (this.#open !== null && !this.#database.isTransaction) {
      throw new Error('The database has already rolled this transaction back.');
    }
  }
}
