/*
 * Plays an agent program in memory, so that tests can lead turns, lose answers and kill the
 * program at a chosen moment. `ScriptedProgram` keeps the threads, the log of requests and the
 * planned faults; a `ScriptedClient` stands for one run of it and works on that shared memory. A
 * `turn/start` request stores a turn and answers first, then the client announces the turn and
 * hands it to `play`, whose `say` and `end` come back as notifications. After a death or stop,
 * `restart` makes a new client, which must resume a thread before it can start a turn there.
 */
import { randomUUID } from 'node:crypto';
import type { ProviderId } from '@tevu/contracts/agents';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import { ClientEmitter } from '../../../providers/clients/client-emitter.ts';
import {
  type AgentProviderClient,
  AppServerError,
  type HistoryFragment,
  type HistoryRequest,
  ProviderClientOperationError,
  type ProviderNotification,
  type ProviderRequestOptions,
  type ProviderTurnStatus,
  RequestTimeoutError,
  type ThreadItem,
} from '../../../providers/clients/contract.ts';

interface RememberedTurn {
  readonly turnId: string;
  /**
   * In whole seconds, not milliseconds.
   */
  readonly startedAt: number;
  /**
   * Goes from `inProgress` to one final status, set by `#end` or, when the client leaves, by
   * `#leave`.
   */
  status: string;
  readonly items: ThreadItem[];
}

/** A turn as a test leads it. */
export interface ScriptedTurn {
  readonly turnId: string;
  readonly threadId: string;
  /** What the program was given to read. */
  readonly text: string;
  /**
   * The `clientUserMessageId` of the request, which also stands in the stored user message as
   * `clientId`. That is how a turn found in the history can be matched to its delivery.
   */
  readonly deliveryId: string;
  say(text: string): void;
  end(status?: ProviderTurnStatus): void;
}

/** How a request ends instead of being answered. */
export type Fault = 'unanswered' | 'unanswered-but-taken' | 'dies' | 'dies-but-taken' | Error;

/**
 * An agent program at its contract, without a process. What it knows of its threads outlives a client, as the files of a real
 * program do.
 */
export class ScriptedProgram {
  /**
   * Turns by thread id, oldest first. Each client of this program reads and changes the same map.
   */
  readonly threads = new Map<string, RememberedTurn[]>();
  /**
   * Only turns that were announced. One whose client ended right after `turn/start` is in
   * `threads` but not here.
   */
  readonly turns: ScriptedTurn[] = [];
  /**
   * Includes requests that a fault then ended, but not those refused by `assertDispatch` or sent
   * while the client was not running.
   */
  readonly requests: { readonly method: string; readonly params: Record<string, unknown> }[] = [];
  /** Those of deleted agents. */
  readonly endedThreads: string[] = [];
  /** By method, for the next request only. */
  readonly faults = new Map<string, Fault>();
  /** Plays each turn; by default it answers at once. */
  play: (turn: ScriptedTurn) => void = (turn) => {
    turn.say(`You said: ${turn.text}`);
    turn.end();
  };
  client: ScriptedClient;
  readonly #provider: ProviderId;
  readonly #bind: (client: AgentProviderClient) => void;

  /**
   * `bind` already runs in here, before the caller holds the new program, so it may register
   * listeners but not use the program.
   */
  constructor(provider: ProviderId, bind: (client: AgentProviderClient) => void) {
    this.#provider = provider;
    this.#bind = bind;
    this.client = this.restart();
  }

  /**
   * Listeners are bound before the client runs, so they miss nothing. The former client is not
   * ended here; call its `die` or `stop` first.
   */
  restart(): ScriptedClient {
    this.client = new ScriptedClient(this.#provider, this);
    this.#bind(this.client);
    this.client.start();
    return this.client;
  }
}

export class ScriptedClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: ProviderId;
  readonly contextCompaction = 'none';
  readonly #program: ScriptedProgram;
  /**
   * Belongs to the client and not to the program: after a restart it is empty, and `turn/start`
   * fails until `thread/resume` has succeeded.
   */
  readonly #loaded = new Set<string>();
  /**
   * Requests that are open while the program dies; `#leave` rejects them.
   */
  readonly #waiting = new Set<(failure: Error) => void>();
  #isRunning = false;

  constructor(provider: ProviderId, program: ScriptedProgram) {
    super();
    this.provider = provider;
    this.#program = program;
  }

  get running(): boolean {
    return this.#isRunning;
  }

  start(): void {
    this.#isRunning = true;
  }

  /**
   * Unlike `die`, this emits no `exit`, so a wanted stop does not look like a lost program.
   */
  stop(): Effect.Effect<void> {
    return Effect.sync(() => this.#leave(new Error('The program was stopped.')));
  }

  /** Ends as a killed process does. */
  die(): void {
    if (!this.#isRunning) return;
    const failure = new Error('The program was killed.');
    // Comes before `exit`, so that listeners already find the client not running and its turns
    // interrupted.
    this.#leave(failure);
    this.emit('exit', failure);
  }

  #leave(failure: Error): void {
    this.#isRunning = false;
    for (const reject of this.#waiting) reject(failure);
    this.#waiting.clear();
    // Open turns of all threads are marked in the shared memory without a notification; the next
    // client finds them in the history as `interrupted`.
    for (const turn of [...this.#program.threads.values()].flat()) if (turn.status === 'inProgress') turn.status = 'interrupted';
  }

  notify(): void {}
  respond(): void {}
  endThreads(threadIds: readonly string[]): Effect.Effect<void> {
    return Effect.sync(() => void this.#program.endedThreads.push(...threadIds));
  }

  request<T>(
    method: string,
    params: unknown,
    decode: (value: unknown) => T,
    { assertDispatch }: ProviderRequestOptions = {},
  ): Effect.Effect<T, ProviderClientOperationError> {
    return Effect.callback((resume) => {
      const reject = (cause: Error) => resume(Effect.fail(new ProviderClientOperationError({ cause })));
      try {
        // Runs before anything is recorded. If it throws, the request is not in the log and a
        // planned fault stays for the next one.
        assertDispatch?.();
        if (!this.#isRunning) throw new Error('The program is not running.');
        const given = isDynamicRecord(params) ? params : {};
        this.#program.requests.push({ method, params: given });
        const fault = this.#program.faults.get(method);
        // Removed before it takes effect, so a retry of the same method is answered normally.
        this.#program.faults.delete(method);
        if (fault instanceof Error) throw fault;
        // Without `-but-taken` the program does nothing with the request: a `turn/start` that ends
        // here leaves no turn behind.
        if (fault === 'dies' || fault === 'unanswered') return this.#fail(fault, method, reject);
        const result = this.#answer(method, given);
        // The request has already taken effect, only its answer is lost. After
        // `unanswered-but-taken` on `turn/start` the caller sees a timeout, yet the turn is stored
        // and will play; after `dies-but-taken` it is stored as `interrupted` and never plays.
        if (fault !== undefined) return this.#fail(fault, method, reject);
        resume(Effect.succeed(decode(result)));
      } catch (failure) {
        reject(failure instanceof Error ? failure : new Error(String(failure)));
      }
    });
  }

  #fail(fault: Exclude<Fault, Error>, method: string, reject: (cause: Error) => void): void {
    if (fault.startsWith('unanswered')) reject(new RequestTimeoutError('The program', method));
    else {
      // Must be added before `die`, which rejects what is waiting; otherwise this request would
      // stay open.
      this.#waiting.add(reject);
      this.die();
    }
  }

  #answer(method: string, params: Record<string, unknown>): unknown {
    const threadId = String(params.threadId);
    const { threads } = this.#program;
    switch (method) {
      case 'thread/start': {
        const id = randomUUID();
        threads.set(id, []);
        this.#loaded.add(id);
        return { thread: { id } };
      }
      case 'thread/resume':
        // A thread outlives its client, so this fails only for an id that was never started here
        // or that a test removed from `threads`.
        if (!threads.has(threadId)) throw new AppServerError(`session ${threadId} not found`);
        this.#loaded.add(threadId);
        return { thread: { id: threadId } };
      case 'turn/start':
        if (!this.#loaded.has(threadId)) throw new AppServerError(`thread not found: ${threadId}`);
        return { turn: { id: this.#startTurn(threadId, params), status: 'inProgress' } };
      case 'turn/interrupt': {
        const turn = threads.get(threadId)?.find(({ turnId }) => turnId === params.turnId);
        if (turn?.status !== 'inProgress') throw new AppServerError('no active turn to interrupt');
        // Put off so that the request is answered before `turn/completed` goes out.
        queueMicrotask(() => this.#end(threadId, turn, 'interrupted'));
        return {};
      }
      default:
        return {};
    }
  }

  #startTurn(threadId: string, params: Record<string, unknown>): string {
    const { threads, turns } = this.#program;
    const content = Array.isArray(params.input) ? params.input : [];
    // Parts with text `a` and `b` become `a` and `b` on two lines; parts without text are left
    // out.
    const text = content.flatMap((item: unknown) => (isDynamicRecord(item) && isString(item.text) ? item.text : [])).join('\n');
    const deliveryId = String(params.clientUserMessageId);
    const message = { type: 'userMessage', id: randomUUID(), clientId: deliveryId, content };
    const startedAt = Math.floor(Date.now() / 1000);
    const turn: RememberedTurn = { turnId: randomUUID(), startedAt, status: 'inProgress', items: [message] };
    // Stored at once, before the announcement, so the history shows the turn even if the client
    // ends in between.
    threads.get(threadId)?.push(turn);
    const { turnId } = turn;
    const scripted: ScriptedTurn = {
      turnId,
      threadId,
      text,
      deliveryId,
      say: (words) => this.#say(threadId, turn, words),
      end: (status = 'completed') => this.#end(threadId, turn, status),
    };
    // The answer comes first, as with a real program.
    setImmediate(() => {
      // The client may have ended since the request; `#leave` has then interrupted the turn, and
      // nobody is left to tell.
      if (!this.#isRunning) return;
      this.send({ method: 'turn/started', params: { threadId, turn: { id: turnId, status: 'inProgress' } } });
      this.send({ method: 'item/completed', params: { threadId, turnId, item: message } });
      turns.push(scripted);
      this.#program.play(scripted);
    });
    return turnId;
  }

  #say(threadId: string, turn: RememberedTurn, text: string): void {
    const { turnId } = turn;
    const item = { type: 'agentMessage', id: randomUUID(), text: '' };
    this.send({ method: 'item/started', params: { threadId, turnId, item } });
    // Each piece is a word with the space after it: `You said: hi` goes out as `You `, `said: `
    // and `hi`. An empty text sends no piece, but its item is still completed.
    for (const delta of text.match(/\S+\s*/g) ?? []) {
      this.send({ method: 'item/agentMessage/delta', params: { threadId, turnId, itemId: item.id, delta } });
    }
    this.#show(threadId, turn, { ...item, text });
  }

  #show(threadId: string, turn: RememberedTurn, item: ThreadItem): void {
    // In the history before it is announced, so a listener that reads back finds it.
    turn.items.push(item);
    this.send({ method: 'item/completed', params: { threadId, turnId: turn.turnId, item } });
  }

  #end(threadId: string, turn: RememberedTurn, status: ProviderTurnStatus): void {
    // The first end wins. A script that calls `end` after an interrupt changes nothing and sends
    // no second `turn/completed`.
    if (turn.status !== 'inProgress') return;
    turn.status = status;
    this.send({ method: 'turn/completed', params: { threadId, turn: { id: turn.turnId, status } } });
  }

  send(notification: ProviderNotification): void {
    // A turn keeps the client that started it, so what a script says after that client's end
    // reaches nobody, even when a new one runs.
    if (this.#isRunning) this.emit('notification', notification);
  }

  readHistory(
    { threadId, items }: HistoryRequest,
    consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>,
  ): Effect.Effect<void, ProviderClientOperationError> {
    return Effect.gen({ self: this }, function* () {
      // Newest turn first, until `consume` answers false. An unknown thread gives no fragments and
      // no failure.
      for (const turn of this.#program.threads.get(threadId)?.toReversed() ?? []) {
        const { turnId, startedAt, status } = turn;
        // An interrupted or failed turn is complete as well: nothing more will be added to it.
        const complete = status !== 'inProgress';
        const goesOn = yield* consume({ turnId, startedAt, status, complete, items: items === 'none' ? [] : turn.items });
        if (!goesOn) return;
      }
    }).pipe(Effect.mapError((cause) => new ProviderClientOperationError({ cause: new Error(String(cause)) })));
  }
}
