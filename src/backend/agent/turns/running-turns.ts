import type { TurnOrigin } from '@tevu/contracts/agent-events';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';

/** Where a turn runs: for which agent, in which chat, and under which thread of which program. */
export interface TurnPlace {
  readonly agentId: string;
  /** The public thread. */
  readonly threadId: string;
  readonly externalThreadId: string;
  readonly client: AgentProviderClient;
}

/** Input that was handed to a program, or is about to be, whose turn is not known yet. */
export interface StartingTurn extends TurnPlace {
  readonly deliveryIds: readonly string[];
  readonly origin: TurnOrigin;
  /** A person wants it to end as soon as it begins. */
  isStopped: boolean;
  turnId: string | null;
  /** The program has it. */
  readonly onTaken: () => void;
}

export interface ShownItem {
  readonly messageId: string;
  itemType?: string;
  /** Of the text so far. */
  length?: number;
  /** The end of the streamed text, as long as it may be the beginning of a secret. */
  held?: string;
}

export interface RunningTurn extends TurnPlace {
  readonly turnId: string;
  readonly startedAt: string;
  readonly origin: TurnOrigin;
  /** What the turn reads, as far as it is known. */
  readonly deliveryIds: Set<string>;
  /** The answers and thoughts so far, by the program's ids. */
  readonly items: Map<string, ShownItem>;
  /** Null while the turn is silent. */
  firstOutputAt: number | null;
  /** What the program said went wrong. */
  error: string | null;
  /** A routine's run said that it has nothing to tell. */
  hasNoUpdate: boolean;
  /** The program was asked to end it. */
  isStopped: boolean;
  isEnding: boolean;
}

const REMEMBERED_ENDS = 4096;

/** The turns that programs run right now, each known by its id, and the ends that may be told once more. */
export class RunningTurns {
  readonly #turns = new Map<string, RunningTurn>();
  readonly #starting = new Map<string, StartingTurn>();
  readonly #ended = new Set<string>();

  all(): RunningTurn[] {
    return [...this.#turns.values()];
  }

  get(turnId: string): RunningTurn | null {
    return this.#turns.get(turnId) ?? null;
  }

  /** Null for a turn that runs elsewhere: a program speaks for its own threads only. */
  find(client: AgentProviderClient, externalThreadId: string, turnId: string): RunningTurn | null {
    const turn = this.#turns.get(turnId);
    return turn?.client === client && turn.externalThreadId === externalThreadId ? turn : null;
  }

  ofThread(client: AgentProviderClient, externalThreadId: string): RunningTurn | null {
    return this.all().find((turn) => turn.client === client && turn.externalThreadId === externalThreadId) ?? null;
  }

  add(turn: RunningTurn): void {
    this.#turns.set(turn.turnId, turn);
  }

  remove(turn: RunningTurn): void {
    if (this.#turns.get(turn.turnId) === turn) this.#turns.delete(turn.turnId);
  }

  noteEnd(turnId: string): void {
    this.#ended.add(turnId);
    const [oldest] = this.#ended;
    if (this.#ended.size > REMEMBERED_ENDS && oldest !== undefined) this.#ended.delete(oldest);
  }

  hasEnded(turnId: string): boolean {
    return this.#ended.has(turnId);
  }

  starting(): StartingTurn[] {
    return [...this.#starting.values()];
  }

  /** The next turn that begins on the thread reads this input. */
  expect(turn: StartingTurn): void {
    this.#starting.set(turn.externalThreadId, turn);
  }

  expected(client: AgentProviderClient, externalThreadId: string): StartingTurn | null {
    const turn = this.#starting.get(externalThreadId);
    return turn?.client === client ? turn : null;
  }

  unexpect(turn: StartingTurn): void {
    if (this.#starting.get(turn.externalThreadId) === turn) this.#starting.delete(turn.externalThreadId);
  }
}
