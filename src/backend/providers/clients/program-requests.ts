/**
 * What a program asks and waits for. Every program numbers its questions from the same start, so each gets an id of our own,
 * which no other question ever had: an answer can then reach no other program and no later question.
 */
import { randomUUID } from 'node:crypto';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import type { ProgramRequest } from './contract.ts';

export interface TurnPlace {
  readonly threadId: string;
  readonly turnId: string;
}
interface OpenRequest {
  readonly programId: RequestId;
  readonly method: string;
  readonly turn: TurnPlace | null;
  readonly waiting: AbortController;
}

const isSameTurn = (turn: TurnPlace | null, { threadId, turnId }: TurnPlace): boolean =>
  turn !== null && turn.threadId === threadId && turn.turnId === turnId;

export class ProgramRequests {
  readonly #open = new Map<RequestId, OpenRequest>();

  /** The question as the application hears it. One that the program repeats, as when a thread is loaded anew, stays the same. */
  open(
    request: { readonly id: RequestId; readonly method: string; readonly params: unknown },
    turn: TurnPlace | null,
  ): ProgramRequest {
    const { id: programId, method, params } = request;
    const isRepeated = (known: OpenRequest) =>
      known.programId === programId && known.method === method && (turn === null || isSameTurn(known.turn, turn));
    const [id, { waiting }] = [...this.#open].find(([, known]) => isRepeated(known)) ?? [
      randomUUID(),
      { programId, method, turn, waiting: new AbortController() },
    ];
    this.#open.set(id, { programId, method, turn, waiting });
    return { id, method, params, signal: waiting.signal };
  }

  /** The program's own id of a question that is answered now, or undefined when nobody waits for the answer. */
  take(id: RequestId): RequestId | undefined {
    const request = this.#open.get(id);
    this.#open.delete(id);
    return request?.programId;
  }

  /** Tells that the turn's questions of this method are in vain. An answer still reaches the program, in case it waits. */
  cancel(turn: TurnPlace, method: string): void {
    for (const request of this.#open.values())
      if (request.method === method && isSameTurn(request.turn, turn)) request.waiting.abort();
  }

  /** The program no longer waits for one question. */
  endOne(programId: unknown): void {
    this.#endWhere((request) => request.programId === programId);
  }
  endTurn(turn: TurnPlace): void {
    this.#endWhere((request) => isSameTurn(request.turn, turn));
  }
  endAll(): void {
    this.#endWhere(() => true);
  }

  #endWhere(matches: (request: OpenRequest) => boolean): void {
    for (const [id, request] of this.#open) {
      if (!matches(request)) continue;
      this.#open.delete(id);
      request.waiting.abort();
    }
  }
}
