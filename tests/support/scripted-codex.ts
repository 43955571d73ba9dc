/**
 * A small Codex that follows a script instead of a model: an executable that speaks the lines of the app server as the real one
 * does. `installScriptedCodex` in scripted-codex-installation.ts puts it into a folder and tells it what to do.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { appendFileSync, existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname, join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { text } from 'node:stream/consumers';
import { setTimeout as delay } from 'node:timers/promises';
import { stepsFor, type TurnScript, type TurnStep, words } from './scripted-turns.ts';

/**
 * A step is recognised by the key it carries: `#step` tests the keys one after the other and takes
 * what is left as `send`. A new kind therefore needs a key that no other kind has, and a branch
 * before that last one.
 */
export type CodexStep =
  | TurnStep
  /** A command that goes on while the turn does, and after it. */
  | { readonly leave: string }
  /** Starts a helper, which reads the text and follows the steps for it on a thread of its own. */
  | { readonly spawn: string }
  /** Writes a file, relative to the thread's folder. With a reason the person is asked first. */
  | { readonly write: string; readonly text: string; readonly because?: string }
  /** Asks the person, who chooses or writes. */
  | { readonly ask: string; readonly choices?: readonly string[] }
  /** Asks, and goes on meanwhile. */
  | { readonly askLater: string; readonly choices: readonly string[] }
  | { readonly plan: readonly { readonly step: string; readonly status: 'pending' | 'inProgress' | 'completed' }[] }
  /** The program ends in the middle of the turn. */
  | { readonly die: NodeJS.Signals | number }
  /** Sends its last line once more. */
  | { readonly repeat: true }
  /** Sends any line. */
  | { readonly send: unknown };

/** What happens to a request instead of its answer. */
export type RequestFault = { readonly stall: true } | { readonly error: string } | { readonly die: NodeJS.Signals | number };

/**
 * Travels as JSON through scenario.json, so it can hold plain data only. Null and a missing field
 * differ: a missing `account` gets a default, null is passed on.
 */
export interface CodexScenario {
  readonly version?: string;
  /** Null: nobody is signed in. */
  readonly account?: { readonly type: string; readonly email?: string; readonly planType?: string } | null;
  readonly requiresOpenaiAuth?: boolean;
  readonly turns?: readonly TurnScript<CodexStep>[];
  /** By method; `*` stands for every other one. */
  readonly requests?: Readonly<Record<string, RequestFault>>;
}

interface Item {
  readonly type: string;
  readonly id: string;
  readonly [field: string]: unknown;
}
/**
 * The lasting part of a turn, written to disk with its thread. `items` holds completed items only,
 * and `status` stays `inProgress` until `#run` settles it.
 */
interface Turn {
  readonly id: string;
  status: 'inProgress' | 'completed' | 'interrupted' | 'failed';
  readonly startedAt: number;
  readonly items: Item[];
}
/**
 * `#save` writes this object as it is, so whatever cannot become JSON belongs into `RunningTurn`
 * or `Terminal` instead.
 */
interface Thread {
  readonly id: string;
  /** The chat's thread, for that of a helper. */
  readonly parent?: string;
  cwd: string;
  readonly turns: Turn[];
}
/**
 * What a turn needs only while it runs. `record` is the same object as the one in `thread.turns`,
 * so a change to it is in the next saved file.
 */
interface RunningTurn {
  readonly record: Turn;
  /** The chat's turn for which a helper works; else the turn itself. */
  readonly rootTurnId: string;
  readonly thread: Thread;
  /** Messages that the turn has not taken yet: it does so between two steps. */
  readonly inbox: Params[];
  readonly interruption: AbortController;
}
interface Terminal {
  readonly threadId: string;
  readonly command: string;
  readonly child: ChildProcess;
}
type Params = Readonly<Record<string, unknown>>;
type Reply = (result: object) => void;

const MODELS = [
  { model: 'gpt-6-luna', displayName: 'GPT-6-Luna' },
  { model: 'gpt-6-sol', displayName: 'GPT-6-Sol' },
].map((model) => ({
  ...model,
  id: model.model,
  description: 'A model that follows a script.',
  hidden: false,
  defaultReasoningEffort: 'medium',
  supportedReasoningEfforts: ['low', 'medium', 'high'].map((reasoningEffort) => ({ reasoningEffort, description: '' })),
  serviceTiers: [{ id: 'priority', name: 'Fast', description: '' }],
}));

/**
 * A part without text counts as an empty line: the texts "a", none and "b" give "a", an empty line
 * and "b".
 */
const messageText = (input: unknown): string =>
  (input as readonly { readonly text?: string }[]).map(({ text: part = '' }) => part).join('\n');

/**
 * A number exits at once. A signal goes to the program itself, and this call may return before it
 * takes effect, so callers must not rely on stopping here.
 */
const end = (how: NodeJS.Signals | number): void => {
  if (typeof how === 'number') process.exit(how);
  process.kill(process.pid, how);
};

/** An error that the program answers. */
class Refusal extends Error {}

/**
 * Holds the threads, turns, questions and commands of one running program. Requests come in
 * through `serve`, handlers answer them, and turns go on in the background, reporting by
 * notifications on the same output. Only the threads are also on disk; the other state is gone
 * when the program ends.
 */
class ScriptedCodex {
  readonly #folder: string;
  /**
   * By thread, which allows one turn at a time for each. `#newTurn` adds the entry, and `#run`
   * removes it.
   */
  readonly #running = new Map<string, RunningTurn>();
  /**
   * By thread id: those started or resumed here, and helpers. A turn can only begin on one of
   * these.
   */
  readonly #loaded = new Map<string, Thread>();
  /**
   * Resolvers for the questions that this program put to the application, by the id of the
   * request.
   */
  readonly #waiting = new Map<unknown, (result: Params) => void>();
  /** The commands that run, by their items. Nothing but their own end, or a request, ends them. */
  readonly #terminals = new Map<string, Terminal>();
  /**
   * Numbers the program's own requests. They may equal ids that the application uses, because a
   * line without a method is taken as an answer and one with a method as a request.
   */
  #nextRequest = 0;
  /**
   * Kept with its line break for `repeat`, which writes it directly and so can repeat it again.
   */
  #lastLine = '';

  constructor(folder: string) {
    this.#folder = folder;
  }

  /**
   * Read anew at each access, which is why a changed script holds without a restart. The file must
   * exist before the first request comes.
   */
  get scenario(): CodexScenario {
    return JSON.parse(readFileSync(join(this.#folder, 'scenario.json'), 'utf8')) as CodexScenario;
  }

  /**
   * Records the start before it listens, so that the pid is in the log ahead of what arrives. A
   * line with neither a known id nor a method is dropped, and a notification is recorded but not
   * handled. An answer without a result, such as an error, resolves the question with an empty
   * object, which an approval takes as a no. The end of the input ends the program with code 0.
   */
  serve(): void {
    this.#record({ method: 'started' });
    const lines = createInterface({ input: process.stdin });
    lines.on('close', () => process.exit(0));
    lines.on('line', (line) => {
      const message = JSON.parse(line) as { id?: unknown; method?: string; params?: Params; result?: Params };
      this.#record(message);
      if (message.method === undefined) this.#waiting.get(message.id)?.(message.result ?? {});
      else if (message.id !== undefined) this.#answer(message.id, message.method, message.params ?? {});
    });
  }

  /** What it got, for tests that look what really arrived. */
  #record(message: object): void {
    // Written synchronously, so the line is in the log even if handling it ends the program.
    appendFileSync(join(this.#folder, 'received.jsonl'), `${JSON.stringify({ pid: process.pid, ...message })}\n`);
  }

  #write(message: unknown): void {
    this.#lastLine = `${JSON.stringify(message)}\n`;
    process.stdout.write(this.#lastLine);
  }

  #notify(method: string, params: object): void {
    this.#write({ method, params, emittedAtMs: Date.now() });
  }

  /**
   * Answers one request or lets the scripted fault happen. Only a `Refusal` becomes an error
   * answer; another exception is thrown on and ends the program, so that a mistake in a handler is
   * not mistaken for a refusal.
   */
  #answer(id: unknown, method: string, params: Params): void {
    const { requests = {} } = this.scenario;
    // A fault for the method itself wins over `*`. With `*` set to stall and `turn/start` to an
    // error, `turn/start` gets the error and other methods get silence.
    const fault = requests[method] ?? requests['*'];
    try {
      if (fault && 'error' in fault) throw new Refusal(fault.error);
      if (fault && 'die' in fault) end(fault.die);
      // Reached by a stall, and by a signal that has not taken effect yet. Neither may be
      // answered.
      if (fault) return;
      const handle = this.#handlers[method];
      if (!handle) throw new Refusal(`unknown method ${method}`);
      handle(params, (result) => this.#write({ id, result }));
    } catch (failure) {
      if (!(failure instanceof Refusal)) throw failure;
      this.#write({ id, error: { code: -32_600, message: failure.message } });
    }
  }

  /**
   * By method name. A handler that starts or interrupts a turn replies first, because `#run` sends
   * its first notification before it returns, and the application shall have the answer before the
   * events.
   */
  readonly #handlers: Readonly<Record<string, (params: Params, reply: Reply) => void>> = {
    initialize: (_params, reply) =>
      reply({ userAgent: `scripted/${version(this.scenario)}`, codexHome: this.#folder, platformFamily: 'unix' }),
    'account/read': (_params, reply) => {
      // Defaults replace only a missing field, so a null account remains null and reports that
      // nobody is signed in.
      const { account = { type: 'apiKey' }, requiresOpenaiAuth = true } = this.scenario;
      reply({ account, requiresOpenaiAuth });
    },
    'account/rateLimits/read': (_params, reply) => {
      const limits = { limitId: 'codex', primary: { usedPercent: 20, windowDurationMins: 300, resetsAt: 1_900_000_000 } };
      reply({ rateLimits: limits, rateLimitsByLimitId: { codex: limits } });
    },
    'config/read': (_params, reply) => reply({ config: {}, origins: {}, layers: null }),
    'model/list': (_params, reply) => reply({ data: MODELS, nextCursor: null }),

    'thread/start': ({ cwd = process.cwd() }, reply) => {
      const thread: Thread = { id: randomUUID(), cwd: String(cwd), turns: [] };
      this.#loaded.set(thread.id, thread);
      // Saved before it has any turn, so that another start of the program can resume it.
      this.#save(thread);
      reply({ thread: { id: thread.id, turns: [] } });
    },
    'thread/resume': ({ threadId, cwd, excludeTurns }, reply) => {
      // For a thread that is already loaded this is the same object, so a turn that runs on it
      // goes on undisturbed.
      const thread = this.#stored(threadId);
      if (cwd) thread.cwd = String(cwd);
      this.#loaded.set(thread.id, thread);
      reply({ thread: { id: thread.id, turns: excludeTurns ? [] : thread.turns } });
    },
    'thread/compact/start': ({ threadId }, reply) => {
      // This turn has no message. `#follow` finds nothing to do and the turn completes right after
      // it has shown its one item.
      const turn = this.#newTurn(this.#requireLoaded(threadId));
      reply({});
      this.#run(turn, () => this.#show(turn, { type: 'contextCompaction', id: randomUUID() }));
    },
    'thread/turns/list': (params, reply) => {
      // The newest turn comes first. `map` has made a new array, so `reverse` leaves the order in
      // the thread alone.
      const turns = this.#stored(params.threadId).turns.map((turn) => ({ ...turn, items: [] }));
      reply(page(turns.reverse(), params));
    },
    'thread/items/list': (params, reply) => {
      // An unknown turn gives an empty page, not an error.
      const turn = this.#stored(params.threadId).turns.find(({ id }) => id === params.turnId);
      reply(page(turn?.items.map((item) => ({ turnId: turn.id, item })) ?? [], params));
    },

    'thread/archive': ({ threadId }, reply) => {
      const thread = this.#stored(threadId);
      // Loaded helpers of the thread go with it. Their turns are interrupted and their commands
      // killed, but the files stay, so the thread can still be resumed.
      const threads = [thread, ...[...this.#loaded.values()].filter(({ parent }) => parent === thread.id)];
      for (const { id } of threads) {
        this.#running.get(id)?.interruption.abort();
        for (const [item, terminal] of this.#terminals) if (terminal.threadId === id) this.#terminate(item);
        this.#loaded.delete(id);
      }
      reply({});
    },
    'thread/backgroundTerminals/list': ({ threadId }, reply) => {
      const own = [...this.#terminals].filter(([, terminal]) => terminal.threadId === threadId);
      reply(
        page(
          own.map(([itemId, { child, command }]) => ({ itemId, processId: `p${child.pid}`, command })),
          {},
        ),
      );
    },
    'thread/backgroundTerminals/terminate': ({ processId }, reply) => {
      // Without a match the empty array leaves `itemId` undefined, and the answer says that
      // nothing was terminated.
      const [itemId] = [...this.#terminals].find(([, { child }]) => `p${child.pid}` === processId) ?? [];
      if (itemId !== undefined) this.#terminate(itemId);
      reply({ terminated: itemId !== undefined });
    },

    'turn/start': (params, reply) => {
      const thread = this.#requireLoaded(params.threadId);
      if (params.cwd) thread.cwd = String(params.cwd);
      // As in the real program, a message for a busy thread joins the turn that runs.
      const joined = this.#running.get(thread.id);
      const turn = joined ?? this.#newTurn(thread);
      // Must come before `#run`, which takes the first messages without waiting; with an empty
      // inbox the turn would complete at once.
      turn.inbox.push(params);
      reply({ turn: { ...turn.record, items: [] } });
      if (!joined) this.#run(turn);
    },
    'turn/steer': (params, reply) => {
      // The caller names the turn that it means, so a message that comes too late is refused and
      // does not land in a later turn.
      const turn = this.#requireRunning(params.threadId, 'steer', params.expectedTurnId);
      turn.inbox.push(params);
      reply({ turnId: turn.record.id });
    },
    'turn/interrupt': ({ threadId, turnId }, reply) => {
      const turn = this.#requireRunning(threadId, 'interrupt', turnId);
      reply({});
      turn.interruption.abort();
    },
  };

  // Threads: on disk they outlive the program, but a new program has to load them first.

  #file(threadId: string): string {
    // Drops whatever could lead out of the folder: "../a.b" becomes "ab", while a UUID stays as it
    // is.
    return join(this.#folder, 'threads', `${threadId.replace(/[^\w-]/g, '')}.json`);
  }

  /**
   * Writes the whole thread, after each completed item and at the end of a turn. What a killed
   * program leaves is thus complete up to its last finished item.
   */
  #save(thread: Thread): void {
    mkdirSync(join(this.#folder, 'threads'), { recursive: true });
    // A killed program leaves whole files.
    writeFileSync(`${this.#file(thread.id)}.new`, JSON.stringify(thread));
    renameSync(`${this.#file(thread.id)}.new`, this.#file(thread.id));
  }

  /**
   * Prefers the loaded thread, since running turns change that one and the file may lag behind it.
   * Loads nothing itself; `thread/resume` does that.
   */
  #stored(threadId: unknown): Thread {
    const loaded = this.#loaded.get(String(threadId));
    if (loaded) return loaded;
    const file = this.#file(String(threadId));
    if (!existsSync(file)) throw new Refusal(`no rollout found for thread id ${threadId}`);
    const thread = JSON.parse(readFileSync(file, 'utf8')) as Thread;
    // A turn that the file shows as running was saved before its end, and this program does not
    // run it, so it counts as interrupted.
    for (const turn of thread.turns) if (turn.status === 'inProgress') turn.status = 'interrupted';
    return thread;
  }

  /**
   * Unlike `#stored` it does not look on disk: a thread from an earlier program is refused until
   * it is resumed.
   */
  #requireLoaded(threadId: unknown): Thread {
    const thread = this.#loaded.get(String(threadId));
    if (!thread) throw new Refusal(`thread not found: ${threadId}`);
    return thread;
  }

  #requireRunning(threadId: unknown, what: string, turnId: unknown): RunningTurn {
    const turn = this.#running.get(this.#requireLoaded(threadId).id);
    if (!turn) throw new Refusal(`no active turn to ${what}`);
    const { id } = turn.record;
    if (id !== turnId) throw new Refusal(`expected active turn id \`${turnId}\` but found \`${id}\``);
    return turn;
  }

  // Turns.

  #newTurn(thread: Thread, rootTurnId?: string): RunningTurn {
    const record: Turn = { id: randomUUID(), status: 'inProgress', startedAt: Math.floor(Date.now() / 1000), items: [] };
    thread.turns.push(record);
    // A helper's turn gets the root of the turn that spawned it; any other turn is its own root.
    const turn = { record, rootTurnId: rootTurnId ?? record.id, thread, inbox: [], interruption: new AbortController() };
    this.#running.set(thread.id, turn);
    return turn;
  }

  /**
   * Takes a turn from its first notification to its last. Callers do not await it, so a failing
   * step is caught here and becomes the turn's status.
   */
  async #run(turn: RunningTurn, begin?: () => void): Promise<void> {
    const { record, rootTurnId, thread, interruption } = turn;
    const place = { threadId: thread.id, turnId: record.id };
    this.#notify('turn/started', { threadId: thread.id, turn: { ...record, rootTurnId, items: [] } });
    begin?.();
    let error: { message: string } | null = null;
    try {
      await this.#follow(turn);
      record.status = 'completed';
      const last = { totalTokens: 120, inputTokens: 100, cachedInputTokens: 40, cacheWriteInputTokens: 0, outputTokens: 20 };
      this.#notify('thread/tokenUsage/updated', { ...place, tokenUsage: { last, total: last, modelContextWindow: 258_400 } });
    } catch (failure) {
      // The signal decides, not the kind of error: waits that an interruption breaks off throw
      // errors too, and those must not count as failures.
      record.status = interruption.signal.aborted ? 'interrupted' : 'failed';
      if (record.status === 'failed') {
        error = { message: (failure as Error).message };
        this.#notify('error', { ...place, error, willRetry: false });
      }
    }
    // Comes before the notification below. A message sent in response to `turn/completed` would
    // otherwise join a turn that no longer reads its inbox.
    this.#running.delete(thread.id);
    this.#save(thread);
    this.#notify('turn/completed', { threadId: thread.id, turn: { ...record, error, items: [] } });
  }

  /**
   * Before each step it takes the messages that have arrived and puts their steps behind those
   * left. If a message with step b1 arrives during a1 of a1 and a2, it is shown after a1, and the
   * order of steps is a1, a2, b1. The turn ends when neither messages nor steps remain.
   */
  async #follow(turn: RunningTurn): Promise<void> {
    const steps: CodexStep[] = [];
    for (;;) {
      for (const { clientUserMessageId = null, input } of turn.inbox.splice(0)) {
        this.#show(turn, { type: 'userMessage', id: randomUUID(), clientId: clientUserMessageId, content: input });
        steps.push(...stepsFor(this.scenario.turns ?? [], messageText(input)));
      }
      const step = steps.shift();
      if (!step) return;
      await this.#step(turn, step);
      // Ends the turn after a step that did not notice the interruption itself.
      turn.interruption.signal.throwIfAborted();
    }
  }

  /**
   * An item enters the turn's record and the file only when it completes. One that is broken off
   * leaves a `started` without a `completed`. A command that outlives its turn still adds its item
   * to that turn.
   */
  #itemEvent(event: 'started' | 'completed', turn: RunningTurn, item: Item): void {
    this.#notify(`item/${event}`, { threadId: turn.thread.id, turnId: turn.record.id, item });
    if (event === 'started') return;
    turn.record.items.push(item);
    this.#save(turn.thread);
  }

  #show(turn: RunningTurn, item: Item): void {
    this.#itemEvent('started', turn, item);
    this.#itemEvent('completed', turn, item);
  }

  /**
   * Carries out one step and returns when the turn may go on. It throws to end the turn, which
   * `#run` reads as a failure or an interruption.
   */
  async #step(turn: RunningTurn, step: CodexStep): Promise<void> {
    const { signal } = turn.interruption;
    const place = { threadId: turn.thread.id, turnId: turn.record.id };
    const id = randomUUID();
    if ('say' in step) {
      const item = { type: 'agentMessage', id, phase: null };
      this.#itemEvent('started', turn, { ...item, text: '' });
      for (const delta of words(step.say)) {
        // An interruption makes this wait throw, so the message stops between two words and is not
        // recorded.
        if (step.everyMs) await delay(step.everyMs, undefined, { signal });
        this.#notify('item/agentMessage/delta', { ...place, itemId: id, delta });
      }
      this.#itemEvent('completed', turn, { ...item, text: step.say });
    } else if ('think' in step) {
      this.#itemEvent('started', turn, { type: 'reasoning', id, summary: [], content: [] });
      this.#notify('item/reasoning/summaryTextDelta', { ...place, itemId: id, summaryIndex: 0, delta: step.think });
      this.#itemEvent('completed', turn, { type: 'reasoning', id, summary: [step.think], content: [] });
    } else if ('run' in step) await this.#command(turn, step);
    else if ('leave' in step) void this.#terminal(turn, { type: 'commandExecution', id, command: step.leave }, true);
    else if ('spawn' in step) this.#spawn(turn, step.spawn);
    else if ('write' in step) await this.#writeFile(turn, step);
    else if ('call' in step) {
      const item = { type: 'dynamicToolCall', id, namespace: null, tool: step.call, arguments: step.with ?? {} };
      this.#itemEvent('started', turn, { ...item, status: 'inProgress' });
      const answer = await this.#request(turn, 'item/tool/call', { callId: id, tool: item.tool, arguments: item.arguments });
      // The status comes last, so that a field of the same name in the application's answer cannot
      // replace it.
      this.#itemEvent('completed', turn, { ...item, ...answer, status: answer.success ? 'completed' : 'failed' });
    } else if ('ask' in step) {
      const options = step.choices?.map((label) => ({ label, description: '' })) ?? null;
      const question = { id: 'question', header: 'Question', question: step.ask, isOther: true, isSecret: false, options };
      const answer = await this.#request(turn, 'item/tool/requestUserInput', { itemId: id, questions: [question] });
      const answers = answer.answers as Record<string, { answers: string[] }>;
      // The choice becomes an ordinary message: the answers "A" and "B" give "You chose: A, B",
      // and no entry for the question gives "You chose: nothing".
      await this.#step(turn, { say: `You chose: ${answers.question?.answers.join(', ') ?? 'nothing'}` });
    } else if ('askLater' in step) {
      const questions = [{ title: step.askLater, options: step.choices }];
      // The same question as plain text, "Which?" with a line "- A" and a line "- B" below it. No
      // request is sent, so nothing is waited for.
      const text = [step.askLater, ...step.choices.map((choice) => `- ${choice}`)].join('\n');
      this.#show(turn, { type: 'agentMessage', id, text, phase: 'final_answer', delivery: 'async', questions });
    } else if ('plan' in step) this.#notify('turn/plan/updated', { ...place, explanation: null, plan: step.plan });
    else if ('stall' in step) await once(signal, 'abort').then(() => signal.throwIfAborted());
    else if ('fail' in step) throw new Error(step.fail);
    else if ('die' in step) end(step.die);
    else if ('repeat' in step) process.stdout.write(this.#lastLine);
    else this.#write(step.send);
  }

  /**
   * Shows the item before it asks, because the request for approval refers to it by id. A refusal
   * completes the item as declined and the turn goes on with its next step.
   */
  async #command(turn: RunningTurn, { run, because }: Extract<CodexStep, { run: string }>): Promise<void> {
    const { cwd } = turn.thread;
    const item = { type: 'commandExecution', id: randomUUID(), command: run, cwd };
    this.#itemEvent('started', turn, { ...item, status: 'inProgress', aggregatedOutput: null, exitCode: null });
    const asked = { itemId: item.id, command: run, cwd, reason: because };
    if (because && !(await this.#allowed(turn, 'item/commandExecution/requestApproval', asked)))
      return this.#itemEvent('completed', turn, { ...item, status: 'declined', aggregatedOutput: null, exitCode: null });
    const ended = this.#terminal(turn, item);
    const { signal } = turn.interruption;
    // An interruption ends only the wait. The command runs on, and `#terminal` reports its end
    // later.
    await Promise.race([ended, once(signal, 'abort')]);
    signal.throwIfAborted();
  }

  /** Runs a command, which neither the end of its turn nor an interruption ends. */
  async #terminal(turn: RunningTurn, item: Item & { readonly command: string }, isNew = false): Promise<void> {
    const { thread } = turn;
    if (isNew) this.#itemEvent('started', turn, { ...item, status: 'inProgress', aggregatedOutput: null, exitCode: null });
    // Let a command find out for whom it runs. For a helper's command the session is the parent
    // thread, while the thread is the helper's own.
    const marks = {
      CODEX_SESSION_ID: thread.parent ?? thread.id,
      CODEX_THREAD_ID: thread.id,
      CODEX_TOOL_CALL_ID: item.id,
    };
    // `detached` gives the command a process group of its own, which `#terminate` needs to reach
    // everything that the shell has started.
    const options = { cwd: thread.cwd, detached: true, env: { ...process.env, ...marks } };
    // Joins the error output to the standard output before the command starts, so reading one
    // stream gets both in the order written.
    const child = spawn('/bin/sh', ['-c', `exec 2>&1; ${item.command}`], options);
    this.#terminals.set(item.id, { threadId: thread.id, command: item.command, child });
    // Reads while it waits, since a full pipe would block the command. A command killed by a
    // signal has null as its exit code and so counts as failed.
    const [output, [exitCode]] = await Promise.all([text(child.stdout), once(child, 'close')]);
    this.#terminals.delete(item.id);
    const status = exitCode === 0 ? 'completed' : 'failed';
    this.#itemEvent('completed', turn, { ...item, status, aggregatedOutput: output, exitCode });
  }

  #terminate(itemId: string): void {
    const { child } = this.#terminals.get(itemId) ?? {};
    // The negative number addresses the whole process group. The entry stays until the command has
    // closed, when `#terminal` removes it and reports the item.
    if (child?.pid !== undefined) process.kill(-child.pid, 'SIGKILL');
  }

  /**
   * Completes the item that names the helper's thread before the helper's turn starts, so the
   * application knows the thread when its events arrive. The helper's work is not awaited: the
   * spawning turn goes on and may end first.
   */
  #spawn(turn: RunningTurn, prompt: string): void {
    const helper: Thread = { id: randomUUID(), parent: turn.thread.id, cwd: turn.thread.cwd, turns: [] };
    this.#loaded.set(helper.id, helper);
    const item = { type: 'collabAgentToolCall', id: randomUUID(), tool: 'spawnAgent', prompt, model: 'gpt-6-luna' };
    this.#itemEvent('started', turn, { ...item, status: 'inProgress', receiverThreadIds: [], agentsStates: {} });
    const agentsStates = { [helper.id]: { status: 'pendingInit', message: null } };
    this.#itemEvent('completed', turn, { ...item, status: 'completed', receiverThreadIds: [helper.id], agentsStates });
    // Hands the root on, so that a helper of a helper still points to the chat's turn.
    const work = this.#newTurn(helper, turn.rootTurnId);
    work.inbox.push({ input: [{ type: 'text', text: prompt }] });
    void this.#run(work);
  }

  async #writeFile(turn: RunningTurn, step: Extract<CodexStep, { write: string }>): Promise<void> {
    // A relative path starts at the thread's folder; an absolute one is taken as it is.
    const path = resolve(turn.thread.cwd, step.write);
    const changes = [{ path, kind: { type: 'add' }, diff: step.text }];
    const item = { type: 'fileChange', id: randomUUID(), changes };
    this.#itemEvent('started', turn, { ...item, status: 'inProgress' });
    const asked = { itemId: item.id, reason: step.because };
    // Without a reason, or with an empty one, the file is written unasked. A refusal leaves the
    // disk untouched.
    const isAllowed = !step.because || (await this.#allowed(turn, 'item/fileChange/requestApproval', asked));
    if (isAllowed) {
      mkdirSync(dirname(path), { recursive: true });
      writeFileSync(path, step.text);
    }
    this.#itemEvent('completed', turn, { ...item, status: isAllowed ? 'completed' : 'declined' });
  }

  async #allowed(turn: RunningTurn, method: string, params: object): Promise<boolean> {
    // Any other decision, or none, is a no. An interruption gives no decision at all but throws.
    return (await this.#request(turn, method, params)).decision === 'accept';
  }

  /** Asks the application and waits. An interruption ends the wait, which the application is told. */
  async #request(turn: RunningTurn, method: string, params: object): Promise<Params> {
    const id = this.#nextRequest++;
    const { signal } = turn.interruption;
    // The resolver is registered before the request is written, so that no answer can come too
    // early for it.
    const answered = new Promise<Params>((answer) => this.#waiting.set(id, answer));
    this.#write({ method, id, params: { threadId: turn.thread.id, turnId: turn.record.id, ...params } });
    try {
      const interrupted = new AbortController();
      const result = await Promise.race([answered, once(signal, 'abort', { signal: interrupted.signal }).then(() => null)]);
      // Takes the listener off the turn's signal once the answer is there; they would pile up over
      // a turn with many questions.
      interrupted.abort();
      // The race yields null only after an interruption, and then this throws, so the result below
      // is never null.
      signal.throwIfAborted();
      return result!;
    } finally {
      this.#waiting.delete(id);
      if (method !== 'item/tool/call') this.#notify('serverRequest/resolved', { threadId: turn.thread.id, requestId: id });
    }
  }
}

/**
 * The cursor is the index of the next entry, as text. Of 30 entries a first call without a limit
 * gives 0 to 24 and the cursor "25"; the second gives the other five and null, as 50 lies beyond
 * the end.
 */
const page = <Entry>(entries: readonly Entry[], { cursor, limit }: Params): { data: Entry[]; nextCursor: string | null } => {
  const start = Number(cursor ?? 0);
  const next = start + Number(limit ?? 25);
  return { data: entries.slice(start, next), nextCursor: next < entries.length ? String(next) : null };
};
const version = ({ version: own = '0.177.3' }: CodexScenario): string => own;

// True only when this is the program that was started, so an import does not begin to read the
// input.
if (import.meta.main) {
  // The folder is fixed in the shell script that the installation writes; what the caller passed
  // comes behind it.
  const [folder = '', command] = process.argv.slice(2);
  const program = new ScriptedCodex(folder);
  if (command === '--version') process.stdout.write(`codex-cli ${version(program.scenario)}\n`);
  else program.serve();
}
