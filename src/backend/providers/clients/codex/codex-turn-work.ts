/**
 * What turns of Codex start and leave running: commands, and helpers that work on threads of their own. The program itself ends
 * neither with a turn that is interrupted, and tells of a helper as if nobody had started it.
 */
import { cutText } from '@tevu/contracts/clip-text';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import type { AgentBackgroundWork } from '@tevu/contracts/runtime-snapshot';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ConversationSubagent, ConversationSubagentStep } from '@tevu/contracts/turn-records';
import { Effect } from 'effect';
import { createTevuLogger, redactText } from '../../../core/logger.ts';
import { endMarkedProcesses, markedProcesses } from '../../../core/processes/marked-processes.ts';
import {
  type AgentProviderClient,
  AppServerError,
  ProviderClientOperationError,
  type ProviderNotification,
} from '../contract.ts';
import type { TurnPlace } from '../program-requests.ts';
import { endSubagent, newSubagent, pushSubagentStep } from '../subagents.ts';
import { decodeThreadItem } from '../thread-items.ts';
import { foldCodexSubagentItem } from './codex-subagents.ts';

const logger = createTevuLogger('codex');

/** The program sets them for every command, and a helper's commands have the session of the chat. */
const CALL_MARK = 'CODEX_TOOL_CALL_ID';
const SESSION_MARK = 'CODEX_SESSION_ID';

const END_TIMEOUT_MS = 1500;
/** How often detached processes are looked at, as long as there are some. */
const LOOK_MS = 5000;
const TITLE_LIMIT = 240;
const MOST_ITEMS = 50;

interface ChatTurn extends TurnPlace {
  subagents: ConversationSubagent[];
  isOver: boolean;
  isStopped: boolean;
}
interface Helper {
  /** The chat's turn for which it works. */
  turn: ChatTurn;
  /** Its own turn, while it works. */
  turnId: string | null;
}
interface Command {
  readonly id: string;
  /** The thread that runs it: a chat's or a helper's. */
  readonly threadId: string;
  readonly turn: ChatTurn;
  readonly title: string;
  readonly startedAt: string;
  isRunning: boolean;
}
type BackgroundItem = AgentBackgroundWork['items'][number];

export interface CodexTurnWorkPorts {
  readonly request: AgentProviderClient['request'];
  readonly tell: (notification: ProviderNotification) => void;
}

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const now = (): string => new Date().toISOString();

/** The command without the shell around it. */
const titleOf = ({ command, commandActions }: DynamicRecord): string => {
  const [action] = Array.isArray(commandActions) && commandActions.length === 1 ? commandActions : [];
  const { command: inner } = recordOf(action);
  return [inner, command].find(isString) ?? '';
};
const shownTitle = (title: string): string => cutText(redactText(title).replace(/\s+/g, ' ').trim(), TITLE_LIMIT);

const helperStep = (item: DynamicRecord): Pick<ConversationSubagentStep, 'kind' | 'text'> | null => {
  const { type, text, phase, tool, query } = item;
  if (type === 'agentMessage' && isString(text)) return { kind: phase === 'commentary' ? 'thinking' : 'text', text };
  if (type === 'commandExecution') return { kind: 'command', text: titleOf(item) };
  if (type === 'fileChange' && Array.isArray(item.changes)) {
    return {
      kind: 'edit',
      text: item.changes
        .map((change) => recordOf(change).path)
        .filter(isString)
        .join(', '),
    };
  }
  if (type === 'webSearch' && isString(query)) return { kind: 'web', text: query };
  return isString(tool) ? { kind: 'tool', text: tool } : null;
};

const ENDS: Readonly<Record<string, 'completed' | 'failed'>> = { completed: 'completed', failed: 'failed' };

export class CodexTurnWork {
  readonly #ports: CodexTurnWorkPorts;
  /** By their own ids: the turns of chats that run, or that left something running. */
  readonly #turns = new Map<string, ChatTurn>();
  readonly #helpers = new Map<string, Helper>();
  readonly #commands = new Map<string, Command>();
  /** By chat, the processes that left their command, as they were seen last. */
  readonly #detached = new Map<string, readonly BackgroundItem[]>();
  #look: NodeJS.Timeout | null = null;

  constructor(ports: CodexTurnWorkPorts) {
    this.#ports = ports;
  }

  /** Whether something runs that would end with the program. */
  get isAtWork(): boolean {
    return (
      [...this.#commands.values()].some(({ isRunning }) => isRunning) || [...this.#helpers.values()].some((one) => one.turnId)
    );
  }

  /** Called with everything that the program tells, after it was passed on. */
  hear(method: string, params: unknown): void {
    const { threadId, turnId, turn, item } = recordOf(params);
    if (!isString(threadId)) return;
    const { id, status, rootTurnId } = recordOf(turn);
    if (method === 'turn/started' && isString(id)) this.#begun(threadId, id, rootTurnId);
    else if (method === 'turn/completed' && isString(id)) this.#ended(threadId, id, String(status));
    else if ((method === 'item/started' || method === 'item/completed') && isString(turnId) && isDynamicRecord(item)) {
      this.#follow(threadId, turnId, item, method === 'item/completed');
    }
  }

  /** What a helper asks belongs to the chat that started it. */
  inChat(params: unknown): unknown {
    const { threadId } = recordOf(params);
    const helper = isString(threadId) ? this.#helpers.get(threadId) : undefined;
    if (!helper) return params;
    const { threadId: chat, turnId } = helper.turn;
    return { ...recordOf(params), threadId: chat, turnId, helperThreadId: threadId };
  }

  /** The person stops the turn: nothing of it goes on in the background. */
  noteStop({ turnId }: TurnPlace): void {
    const turn = this.#turns.get(turnId);
    if (turn) turn.isStopped = true;
  }

  /** After the program was asked to end the turn. True when something was left of it. */
  endTurn({ threadId, turnId }: TurnPlace): Effect.Effect<boolean> {
    return Effect.suspend(() => {
      const turn = this.#turns.get(turnId);
      const helpers = [...this.#helpers].filter(([, helper]) => helper.turn.threadId === threadId && helper.turnId !== null);
      const atWork = new Set(helpers.map(([id]) => id));
      const commands = [...this.#commands.values()].filter((one) => one.turn === turn || atWork.has(one.threadId));
      const running = commands.filter(({ isRunning }) => isRunning);
      return Effect.gen({ self: this }, function* () {
        yield* this.#each(helpers, ([id, helper]) => this.#ask('turn/interrupt', { threadId: id, turnId: helper.turnId }));
        const threads = Map.groupBy(running, (command) => command.threadId);
        yield* this.#each([...threads], ([id, ofThread]) => this.#terminate(id, new Set(ofThread.map((one) => one.id))));
        const calls = new Set(commands.map(({ id }) => id));
        const hadDetached = yield* Effect.promise(() => endMarkedProcesses(CALL_MARK, calls).catch(() => false));
        if (hadDetached) yield* Effect.promise(() => this.#lookAt([threadId]));
        return helpers.length > 0 || running.length > 0 || hadDetached;
      });
    });
  }

  /** The threads are used no more. */
  endThreads(threadIds: readonly string[]): Effect.Effect<void, ProviderClientOperationError> {
    const archive = (threadId: string) =>
      this.#ports
        .request('thread/archive', { threadId }, () => null)
        .pipe(Effect.catch((failure) => (failure.cause instanceof AppServerError ? Effect.void : Effect.fail(failure))));
    return Effect.gen({ self: this }, function* () {
      // It ends the helpers of a thread, and all commands.
      yield* Effect.forEach(threadIds, archive, { concurrency: 4, discard: true });
      yield* Effect.tryPromise({
        try: () => endMarkedProcesses(SESSION_MARK, new Set(threadIds)),
        catch: (cause) => new ProviderClientOperationError({ cause: cause as Error }),
      });
      this.#forget((turn) => threadIds.includes(turn.threadId));
    });
  }

  /** The program is gone, and its helpers with it. */
  clear(): void {
    for (const turn of this.#turns.values()) {
      const isChanged = turn.subagents.map((subagent) => endSubagent(subagent, 'stopped', now())).some(Boolean);
      if (isChanged) this.#tellSubagents(turn);
    }
    this.#forget(() => true);
  }

  #forget(isOver: (turn: ChatTurn) => boolean): void {
    for (const [id, turn] of this.#turns) if (isOver(turn)) this.#turns.delete(id);
    for (const [id, { turn }] of this.#helpers) if (isOver(turn)) this.#helpers.delete(id);
    for (const [id, { turn }] of this.#commands) {
      if (!isOver(turn)) continue;
      this.#commands.delete(id);
      this.#detached.delete(turn.threadId);
    }
  }

  // Turns.

  #begun(threadId: string, turnId: string, rootTurnId: unknown): void {
    const root = isString(rootTurnId) && rootTurnId !== turnId ? this.#turns.get(rootTurnId) : undefined;
    const known = this.#helpers.get(threadId);
    if (!known && (!root || root.threadId === threadId)) {
      this.#turns.set(turnId, { threadId, turnId, subagents: [], isOver: false, isStopped: false });
      return;
    }
    const turn = root ?? known?.turn;
    if (!turn) return;
    const before = known?.turn.subagents.find(({ id }) => id === threadId);
    this.#helpers.set(threadId, { turn, turnId });
    const subagent = turn.subagents.find(({ id }) => id === threadId);
    if (subagent) Object.assign(subagent, { status: 'running', endedAt: null, error: null });
    else {
      const { title = '', agentType = null, prompt = null } = before ?? {};
      turn.subagents.push(newSubagent({ id: threadId, title, agentType, prompt, startedAt: now() }));
    }
    this.#tellSubagents(turn);
    // It was on its way when the person stopped the turn.
    if (turn.isStopped) Effect.runFork(this.#ask('turn/interrupt', { threadId, turnId }));
  }

  #ended(threadId: string, turnId: string, status: string): void {
    const helper = this.#helpers.get(threadId);
    if (helper) {
      helper.turnId = null;
      const subagent = helper.turn.subagents.find(({ id }) => id === threadId);
      if (subagent && endSubagent(subagent, ENDS[status] ?? 'stopped', now())) this.#tellSubagents(helper.turn);
      const hasLeft = [...this.#commands.values()].some((command) => command.threadId === threadId && this.#isLeft(command));
      if (hasLeft && status !== 'interrupted') this.#tellCommands(helper.turn.threadId);
      this.#settle(helper.turn);
      return;
    }
    const turn = this.#turns.get(turnId);
    if (!turn) return;
    turn.isOver = true;
    if (turn.subagents.some((subagent) => subagent.status === 'running')) this.#tellSubagents(turn);
    const ranCommands = [...this.#commands.values()].some((command) => command.turn === turn);
    if (ranCommands && !turn.isStopped) {
      this.#tellCommands(threadId);
      void this.#lookAt([threadId]);
    } else this.#settle(turn);
  }

  /** A turn is forgotten when nothing of it is left. */
  #settle(turn: ChatTurn): void {
    if (!turn.isOver || turn.subagents.some(({ status }) => status === 'running')) return;
    const detached = new Set(this.#detached.get(turn.threadId)?.map(({ id }) => id));
    const commands = [...this.#commands.values()].filter((command) => command.turn === turn);
    if (commands.some(({ id, isRunning }) => isRunning || detached.has(id))) return;
    for (const { id } of commands) this.#commands.delete(id);
    this.#turns.delete(turn.turnId);
  }

  // Steps.

  #follow(threadId: string, turnId: string, item: DynamicRecord, isCompleted: boolean): void {
    const helper = this.#helpers.get(threadId);
    const turn = helper?.turn ?? this.#turns.get(turnId);
    if (!turn || !isString(item.id)) return;
    if (item.type === 'commandExecution') this.#followCommand(turn, threadId, item, isCompleted);
    if (helper) {
      const subagent = turn.subagents.find(({ id }) => id === threadId);
      const step = isCompleted ? helperStep(decodeThreadItem(item)) : null;
      if (subagent && step && pushSubagentStep(subagent, { id: item.id, ...step })) this.#tellSubagents(turn);
    } else if (item.type === 'collabAgentToolCall') this.#followCall(turn, item);
    else if (item.type === 'subAgentActivity' && isString(item.agentThreadId))
      this.#followActivity(turn, item.agentThreadId, item);
  }

  #followCall(turn: ChatTurn, item: DynamicRecord): void {
    const receivers = Array.isArray(item.receiverThreadIds) ? item.receiverThreadIds.filter(isString) : [];
    for (const id of receivers) if (!this.#helpers.has(id)) this.#helpers.set(id, { turn, turnId: null });
    const changed = foldCodexSubagentItem(turn.subagents, decodeThreadItem(item), now());
    if (changed === null) return;
    turn.subagents = changed;
    this.#tellSubagents(turn);
  }

  /** The newer way to tell of them: by a path of names. */
  #followActivity(turn: ChatTurn, id: string, { kind, agentPath, model }: DynamicRecord): void {
    if (kind !== 'started' || turn.subagents.some((subagent) => subagent.id === id)) return;
    if (!this.#helpers.has(id)) this.#helpers.set(id, { turn, turnId: null });
    const title = isString(agentPath) ? (agentPath.split('/').at(-1) ?? '') : '';
    const agentType = isString(model) ? model : null;
    turn.subagents.push(newSubagent({ id, title, agentType, prompt: null, startedAt: now() }));
    this.#tellSubagents(turn);
  }

  #followCommand(turn: ChatTurn, threadId: string, item: DynamicRecord, isCompleted: boolean): void {
    const id = String(item.id);
    const known = this.#commands.get(id);
    if (!known) this.#commands.set(id, { id, threadId, turn, title: titleOf(item), startedAt: now(), isRunning: !isCompleted });
    else if (known.isRunning && isCompleted) {
      known.isRunning = false;
      if (!turn.isOver) return;
      this.#tellCommands(turn.threadId);
      this.#settle(turn);
    }
  }

  // What goes on after its turn.

  #tellSubagents({ threadId, turnId, subagents, isOver }: ChatTurn): void {
    // A helper that was seen at work in the background is marked for good.
    if (isOver) for (const subagent of subagents) if (subagent.status === 'running') subagent.background = true;
    const copies = subagents.map((subagent) => ({ ...subagent, steps: [...subagent.steps] }));
    this.#ports.tell({ method: 'tevu/subagents', params: { threadId, turnId, subagents: copies } });
  }

  /** The commands of a helper at work are its own affair. */
  #isLeft({ isRunning, threadId, turn }: Command): boolean {
    return isRunning && turn.isOver && !this.#helpers.get(threadId)?.turnId;
  }

  #tellCommands(threadId: string): void {
    const left = [...this.#commands.values()].filter((command) => command.turn.threadId === threadId && this.#isLeft(command));
    const shown = left.map(({ id, title, startedAt }) => ({ id, kind: 'shell' as const, title: shownTitle(title), startedAt }));
    const known = new Set(shown.map(({ id }) => id));
    const detached = (this.#detached.get(threadId) ?? []).filter(({ id }) => !known.has(id));
    const items = [...shown, ...detached].filter(({ id }) => isIdentifier(id)).slice(0, MOST_ITEMS);
    this.#ports.tell({ method: 'tevu/background-work', params: { threadId, items } });
  }

  /** Looks for processes that left their commands, and again as long as there are some. */
  async #lookAt(threadIds: readonly string[]): Promise<void> {
    const found = await markedProcesses(SESSION_MARK, new Set(threadIds)).catch(() => []);
    const calls = new Set(this.#commands.keys());
    const marked = found.length === 0 ? [] : await markedProcesses(CALL_MARK, calls).catch(() => []);
    for (const threadId of threadIds) {
      const ids = new Set(found.flatMap(({ id, mark }) => (mark === threadId ? [id] : [])));
      const ofChat = new Set(marked.flatMap(({ id, mark }) => (ids.has(id) ? [mark] : [])));
      const before = this.#detached.get(threadId) ?? [];
      const items = [...ofChat].flatMap((callId): BackgroundItem[] => {
        const command = this.#commands.get(callId);
        if (!command || command.isRunning || !command.turn.isOver) return [];
        return [{ id: callId, kind: 'shell', title: shownTitle(command.title), startedAt: command.startedAt }];
      });
      if (items.length > 0) this.#detached.set(threadId, items);
      else this.#detached.delete(threadId);
      if (items.map(({ id }) => id).join() !== before.map(({ id }) => id).join()) this.#tellCommands(threadId);
    }
    for (const turn of [...this.#turns.values()]) this.#settle(turn);
    this.#lookLater();
  }

  #lookLater(): void {
    if (this.#look !== null || this.#detached.size === 0) return;
    this.#look = setTimeout(() => {
      this.#look = null;
      void this.#lookAt([...this.#detached.keys()]);
    }, LOOK_MS).unref();
  }

  // Ending.

  #each<Value>(values: readonly Value[], work: (value: Value) => Effect.Effect<unknown>): Effect.Effect<void> {
    return Effect.forEach(values, work, { concurrency: 'unbounded', discard: true });
  }

  /** Null when the program refuses: what it was to end has ended by then. */
  #ask(method: string, params: object): Effect.Effect<DynamicRecord | null> {
    return this.#ports.request(method, params, recordOf, { timeoutMs: END_TIMEOUT_MS }).pipe(
      Effect.catch((failure) =>
        Effect.sync(() => {
          if (!(failure.cause instanceof AppServerError))
            logger.warn('Work of an ended turn was not ended.', { method }, failure);
          return null;
        }),
      ),
    );
  }

  /** A command is known to the program's terminals by another id, which only their list tells for sure. */
  #terminate(threadId: string, commandIds: ReadonlySet<string>): Effect.Effect<void> {
    return Effect.flatMap(this.#ask('thread/backgroundTerminals/list', { threadId }), (answer) => {
      const terminals = Array.isArray(answer?.data) ? answer.data.map(recordOf) : [];
      const left = terminals.filter(({ itemId }) => isString(itemId) && commandIds.has(itemId));
      return this.#each(left, ({ processId }) => this.#ask('thread/backgroundTerminals/terminate', { threadId, processId }));
    });
  }
}
