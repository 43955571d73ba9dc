import { MAX_OUTPUT_LINES } from '@tevu/contracts/turn-records';
import type { TurnStepDetail } from '@tevu/contracts/turn-steps';
import { createTevuLogger } from '../../core/logger.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import type { StepDetails as StepDetailsPort } from '../turns/collaborators.ts';
import { stepIoFromItem } from './step-io.ts';
import { StepMasker } from './step-masker.ts';
import {
  deleteOrphanSteps,
  evictSteps,
  expireSteps,
  HOST_TEXT_BYTES,
  readStep,
  type StepRow,
  type StepState,
  saveSteps,
  THREAD_TEXT_BYTES,
} from './step-rows.ts';
import { isBinary, type ReadText, readableText } from './step-text.ts';
import { type ThreadFiles, touchedPaths } from './touched-paths.ts';

const logger = createTevuLogger('turn-steps');
const WRITE_DELAY_MS = 250;
const SWEEP_INTERVAL_MS = 86_400_000;
/** Measuring all texts of the computer takes a while, so it waits until enough new ones have come. */
const MEASURE_AFTER_BYTES = 16_777_216;

interface Place {
  readonly threadId: string;
  readonly turnId: string;
}
interface OpenStep {
  readonly toolName: string;
  readonly input: ReadText | null;
  readonly createdAt: string;
}
type Summary = ReturnType<StepDetailsPort['summary']>;
interface RunningTurn {
  readonly threadId: string;
  readonly open: Map<string, OpenStep>;
  readonly summaries: Map<string, Summary>;
}
type StepFacts = Pick<StepRow, 'threadId' | 'turnId' | 'itemId' | 'toolName' | 'exitCode' | 'createdAt'>;

const NO_TEXTS = { inputText: null, outputText: null, inputTotalBytes: 0, outputTotalBytes: 0, secretsMasked: 0 } as const;

const countLines = (text: string): number => {
  let lines = text === '' || text.endsWith('\n') ? 0 : 1;
  for (let at = text.indexOf('\n'); at >= 0 && lines < MAX_OUTPUT_LINES; at = text.indexOf('\n', at + 1)) lines += 1;
  return lines;
};

/**
 * What tools were given and what they answered, for the person who opens a step. The texts are masked before they are stored,
 * and kept for a while only.
 */
export class StepDetails implements StepDetailsPort {
  readonly #database: DatabaseCore;
  readonly #files: ThreadFiles;
  readonly #masker = new StepMasker();
  readonly #turns = new Map<string, RunningTurn>();
  /** Steps whose texts are being masked. */
  readonly #masking = new Set<Promise<void>>();
  #rows: StepRow[] = [];
  #newBytes = 0;
  #writeTimer: NodeJS.Timeout | null = null;
  #sweepTimer: NodeJS.Timeout | null = null;

  constructor({ database, files }: { readonly database: DatabaseCore; readonly files: ThreadFiles }) {
    this.#database = database;
    this.#files = files;
  }

  /** Cleans up now and once a day. */
  start(): void {
    if (this.#sweepTimer !== null) return;
    this.#sweepTimer = setInterval(() => this.sweep(), SWEEP_INTERVAL_MS).unref();
    this.sweep();
  }

  observe(place: Place, item: ThreadItem, completed: boolean): void {
    this.#files.record(place.threadId, touchedPaths(item));
    const turn = this.#turnOf(place);
    if (!completed && turn.open.has(item.id)) return;
    const io = stepIoFromItem(item);
    if (io === null) return;
    const { toolName, exitCode } = io;
    const input = io.input === '' ? null : readableText(io.input);
    const began = turn.open.get(item.id) ?? { toolName, input, createdAt: new Date().toISOString() };
    if (!completed) {
      turn.open.set(item.id, began);
      return;
    }
    turn.open.delete(item.id);
    const output = io.output === '' ? null : readableText(io.output);
    turn.summaries.set(item.id, {
      ...(exitCode !== null && { exitCode }),
      ...(output !== null && { outputLines: countLines(io.output) }),
    });
    const facts = { ...place, itemId: item.id, toolName, exitCode, createdAt: began.createdAt };
    const masking = this.#keep(facts, input ?? began.input, output).finally(() => this.#masking.delete(masking));
    this.#masking.add(masking);
  }

  /** Of a completed step, for the record of its turn. */
  summary(turnId: string, itemId: string): Summary {
    return this.#turns.get(turnId)?.summaries.get(itemId) ?? {};
  }

  turnEnded(turnId: string): void {
    const turn = this.#turns.get(turnId);
    if (turn === undefined) return;
    this.#turns.delete(turnId);
    const { threadId } = turn;
    for (const [itemId, { toolName, createdAt }] of turn.open) {
      this.#rows.push({ ...NO_TEXTS, threadId, turnId, itemId, toolName, exitCode: null, state: 'interrupted', createdAt });
    }
    void Promise.all(this.#masking).then(() => {
      this.#write();
      this.#evict(threadId);
    });
  }

  async read(agentId: string, threadId: string, turnId: string, itemId: string): Promise<TurnStepDetail> {
    const thread = 'SELECT 1 FROM projection_threads WHERE thread_id = ? AND agent_id = ?';
    if (this.#database.connection.row(thread, threadId, agentId) === null) return { state: 'not-saved', reason: 'deleted' };
    if (this.#turns.get(turnId)?.open.has(itemId)) return { state: 'running' };
    await Promise.all(this.#masking);
    this.#write();
    return readStep(this.#database.connection, threadId, turnId, itemId) ?? { state: 'not-saved', reason: 'legacy' };
  }

  /** Drops what nobody can open any more and what is too old. Null when that failed. */
  sweep(): { readonly orphans: number; readonly expired: number; readonly evicted: number } | null {
    try {
      const swept = this.#database.transaction((connection) => ({
        orphans: deleteOrphanSteps(connection),
        expired: expireSteps(connection, Date.now()),
        evicted: evictSteps(connection, HOST_TEXT_BYTES),
      }));
      if (swept.orphans + swept.expired + swept.evicted > 0) logger.info('Swept the saved step details.', swept);
      return swept;
    } catch (failure) {
      logger.warn('Could not sweep the saved step details.', { category: 'sweep-failed' }, failure);
      return null;
    }
  }

  /** Ends when everything is stored. */
  async dispose(): Promise<void> {
    if (this.#sweepTimer !== null) clearInterval(this.#sweepTimer);
    for (const turnId of [...this.#turns.keys()]) this.turnEnded(turnId);
    await Promise.all(this.#masking);
    this.#write();
    this.#masker.dispose();
  }

  #turnOf({ threadId, turnId }: Place): RunningTurn {
    const known = this.#turns.get(turnId);
    if (known !== undefined) return known;
    const turn: RunningTurn = { threadId, open: new Map(), summaries: new Map() };
    this.#turns.set(turnId, turn);
    return turn;
  }

  async #keep(facts: StepFacts, input: ReadText | null, output: ReadText | null): Promise<void> {
    const fields = [input, output];
    const texts = fields.filter((field) => field !== null && !isBinary(field.head)) as ReadText[];
    const kept = texts.length === 0 ? [] : await this.#masker.mask(texts);
    const keptOf = (field: ReadText | null) => (field === null ? undefined : kept?.[texts.indexOf(field)]);
    const [inputText, outputText] = fields.map(keptOf);
    const isWhole = fields.every((field) => field === null || keptOf(field)?.isCut === false);
    const missing: StepState = kept === null ? 'meta-mask-timeout' : 'meta-not-text';
    this.#rows.push({
      ...facts,
      inputText: inputText?.text ?? null,
      outputText: outputText?.text ?? null,
      inputTotalBytes: input?.totalBytes ?? 0,
      outputTotalBytes: output?.totalBytes ?? 0,
      secretsMasked: (inputText?.secretsMasked ?? 0) + (outputText?.secretsMasked ?? 0),
      state: isWhole ? 'ready' : inputText || outputText ? 'partial' : missing,
    });
    this.#newBytes += (inputText?.text.length ?? 0) + (outputText?.text.length ?? 0);
    this.#writeTimer ??= setTimeout(() => this.#write(), WRITE_DELAY_MS).unref();
  }

  #write(): void {
    if (this.#writeTimer !== null) clearTimeout(this.#writeTimer);
    this.#writeTimer = null;
    const rows = this.#rows;
    if (rows.length === 0) return;
    this.#rows = [];
    this.#attempt('save-failed', () => this.#database.transaction((connection) => saveSteps(connection, rows)));
  }

  #evict(threadId: string): void {
    this.#attempt('evict-failed', () =>
      this.#database.transaction((connection) => {
        evictSteps(connection, THREAD_TEXT_BYTES, threadId);
        if (this.#newBytes < MEASURE_AFTER_BYTES) return;
        evictSteps(connection, HOST_TEXT_BYTES);
        this.#newBytes = 0;
      }),
    );
  }

  #attempt(category: string, work: () => unknown): void {
    try {
      work();
    } catch (failure) {
      logger.warn('Could not keep the details of a tool step.', { category }, failure);
    }
  }
}
