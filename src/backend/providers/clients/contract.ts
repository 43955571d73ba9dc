/**
 * What every agent program looks like to the rest of the application, whatever protocol it speaks itself.
 *
 * A client is made not started, is ready after `initialize` and its first `account/read`, and ends by `stop` (no
 * `exit` event) or with its program (one `exit` event; waiting requests fail with the same error). It emits events in
 * the order in which the program produced them. `threadId` is always the program's own thread id.
 */
import type { ProviderId, SessionSettingOption } from '@tevu/contracts/agents';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import type { AgentBackgroundWork, AgentContextCategories } from '@tevu/contracts/runtime-snapshot';
import type { ConversationSubagent } from '@tevu/contracts/turn-records';
import { Data, type Effect } from 'effect';

/** The one failure of every client operation; `cause` tells what happened. */
export class ProviderClientOperationError extends Data.TaggedError('ProviderClientOperationError')<{ readonly cause: Error }> {
  override get message(): string {
    return this.cause.message;
  }
}

export class RequestTimeoutError extends Error {
  override readonly name = 'RequestTimeoutError';
  readonly method: string;
  constructor(provider: string, method: string) {
    super(`${provider} did not answer ${method} in time.`);
    this.method = method;
  }
}

/** An error that the program itself answered. */
export class AppServerError extends Error {
  override readonly name = 'AppServerError';
  readonly code: number;
  readonly data: unknown;
  constructor(message = 'Unknown error', code = -1, data?: unknown) {
    super(message);
    this.code = code;
    this.data = data;
  }
}

export interface ProviderRequestOptions {
  readonly timeoutMs?: number;
  /** Runs when the request is about to be written; when it throws, nothing is written. */
  readonly assertDispatch?: () => void;
  /** `assertAllowed` takes the place of `assertDispatch`; `onSent` hears that the program has the request. */
  readonly interruptDispatch?: { readonly assertAllowed?: () => void; readonly onSent?: () => void };
}

/**
 * request: compacts inside the request. turn: the request starts a turn that compacts. handoff: the conversation moves
 * to a new session instead. none: never compacts.
 */
export type ContextCompactionMode = 'request' | 'turn' | 'handoff' | 'none';

export interface HistoryRequest {
  readonly threadId: string;
  readonly cwd?: string;
  readonly items: 'full' | 'none';
  readonly providerOnly?: boolean;
  /** Lets the client send only what changed since a complete earlier read. */
  readonly resumeKey?: string;
}
export interface HistoryFragment {
  readonly turnId: string;
  /** Seconds since the epoch. */
  readonly startedAt?: number;
  readonly status?: string;
  readonly items: readonly ThreadItem[];
  readonly complete: boolean;
  readonly recordsOnly?: boolean;
  /** Place of the first item within its turn; absent means the first. */
  readonly itemOffset?: number;
}

type Operation<T> = Effect.Effect<T, ProviderClientOperationError>;

export interface ProviderClientEvents {
  notification: [ProviderNotification];
  request: [ProgramRequest];
  /** One redacted line of the program's standard error, or a note of the client. */
  diagnostic: [text: string, origin?: string];
  exit: [Error];
}

export interface AgentProviderClient {
  readonly provider: ProviderId;
  /** From `start` until the program ended or `stop` was called. */
  readonly running: boolean;
  readonly contextCompaction: ContextCompactionMode;
  /** False while the process must not be released. */
  readonly canReleaseProcess?: boolean;
  /** It answers `tevu/sessionSettings/read`. */
  readonly offersSessionSettings?: boolean;
  /** True while it runs without any program that could answer somebody. */
  readonly isEmpty?: boolean;
  start(): void;
  stop(): Effect.Effect<void>;
  /**
   * Interrupting the operation drops its entry; a late answer is ignored. `turn/interrupt` is answered when the turn has been asked to
   * end and what it started runs no more: its commands and its helpers, also those that it left at work when it was over.
   */
  request<T>(method: string, params: unknown, decode: (value: unknown) => T, options?: ProviderRequestOptions): Operation<T>;
  /** Answers a program request; an answer that nobody waits for is ignored. May throw when it can't be written. */
  respond(id: RequestId, result: unknown): void;
  /** Nothing of these threads runs or asks the model afterwards: their agent is deleted. Unknown threads are passed over. */
  endThreads(threadIds: readonly string[]): Operation<void>;
  notify?(method: string, params?: unknown): void;
  readUsageText?(model: string, prompt: string): Operation<string>;
  stopProtectedTurn?(threadId: string, turnId: string): Operation<void>;
  /** Reads stored turns until there are no more or `consume` answers false. */
  readHistory?(request: HistoryRequest, consume: (fragment: HistoryFragment) => Effect.Effect<boolean, unknown>): Operation<void>;
  on<K extends keyof ProviderClientEvents>(event: K, listener: (...args: ProviderClientEvents[K]) => void): this;
  off<K extends keyof ProviderClientEvents>(event: K, listener: (...args: ProviderClientEvents[K]) => void): this;
}

export interface AccountReadResult {
  readonly account: { readonly type: string; readonly email?: string; readonly planType?: string } | null;
  readonly requiresOpenaiAuth: boolean;
}
export interface RateLimitWindow {
  readonly usedPercent?: number;
  readonly windowDurationMins?: number;
  /** Seconds since the epoch. */
  readonly resetsAt?: number;
}
export interface RateLimit {
  readonly limitId?: string;
  readonly limitName?: string;
  readonly normalModelSlug?: string;
  readonly primary?: RateLimitWindow | null;
  readonly secondary?: RateLimitWindow | null;
}
export interface RateLimitGroup {
  readonly name: string;
  readonly models: readonly string[];
  readonly primary: RateLimitWindow | null;
  readonly secondary: RateLimitWindow | null;
}
export interface ProviderRateLimits {
  readonly rateLimits?: RateLimit | null;
  readonly rateLimitsByLimitId?: Readonly<Record<string, RateLimit>> | null;
  readonly groups?: readonly RateLimitGroup[];
  readonly sharedQuotaWith?: ProviderId;
  readonly rateLimitResetCredits?: unknown;
}
export interface SessionSettingsResult {
  readonly options: readonly SessionSettingOption[];
}

/** A step, answer or file change of a turn. Which fields a type carries is the program's affair: read them defensively. */
export interface ThreadItem {
  readonly type: string;
  readonly id: string;
  readonly [field: string]: unknown;
}

export type ProviderTurnStatus = 'completed' | 'interrupted' | 'failed';

interface InTurn {
  readonly threadId: string;
  readonly turnId: string;
}
export interface TokenCounts {
  readonly totalTokens: number;
  readonly inputTokens?: number;
  readonly cachedInputTokens?: number;
  readonly cacheWriteInputTokens?: number;
  readonly outputTokens?: number;
}

export interface ProviderNotificationParams {
  /** `unprompted`: the program began by itself. */
  'turn/started': { threadId: string; turn: { id: string; status: 'inProgress' }; unprompted?: true };
  'item/started': InTurn & { item: ThreadItem; filePaths?: readonly string[] };
  'item/completed': InTurn & { item: ThreadItem; filePaths?: readonly string[] };
  'item/agentMessage/delta': InTurn & { itemId: string; delta: string };
  'turn/plan/updated': InTurn & {
    explanation?: string | null;
    plan: readonly { step: string; status: string; activeText?: string }[];
  };
  'thread/tokenUsage/updated': {
    threadId: string;
    turnId?: string;
    tokenUsage: {
      last: TokenCounts;
      total?: TokenCounts;
      modelContextWindow: number | null;
      estimated?: boolean;
      categories?: AgentContextCategories;
    };
  };
  /** Exactly one per turn. */
  'turn/completed': { threadId: string; turn: { id: string; status: ProviderTurnStatus } };
  error: InTurn & { message?: string; error?: { message: string }; willRetry?: boolean };
  'tevu/usage': InTurn & {
    promptId?: string;
    usage: { inputTokens: number; outputTokens: number; cachedReadTokens: number; cachedWriteTokens: number };
    cost?: number;
  };
  /** The commands that go on after their turns. Replaces the list. */
  'tevu/background-work': { threadId: string; items: AgentBackgroundWork['items'] };
  'tevu/context-compaction': { threadId: string; status: 'running' | 'completed' | 'failed' };
  'tevu/sessionSettings/updated': { threadId: string };
  /**
   * The helpers that the program started in a turn, always all of them. One that works on after the turn is in the background, and
   * its end is told then.
   */
  'tevu/subagents': InTurn & { subagents: readonly ConversationSubagent[] };
  /** A window left out keeps its last value. */
  'account/rateLimits/updated': { rateLimits: RateLimit };
}
/** Programs send methods beyond these: their parameters stay unknown and are ignored. */
export type ProviderNotification =
  | {
      [Method in keyof ProviderNotificationParams]: {
        readonly method: Method;
        readonly params: ProviderNotificationParams[Method];
      };
    }[keyof ProviderNotificationParams]
  | { readonly method: `other:${string}`; readonly params: unknown };

export const PROGRAM_REQUEST_METHODS = [
  'item/commandExecution/requestApproval',
  'item/fileChange/requestApproval',
  'item/permissions/requestApproval',
  'execCommandApproval',
  'applyPatchApproval',
  'item/tool/requestUserInput',
  /** The program goes on meanwhile, and reads the answer in a message of the person. */
  'tevu/question',
  'item/tool/call',
  'mcpServer/elicitation/request',
] as const;

/**
 * What a program asks and waits for. Its id belongs to the program: two programs may use the same one. What a helper asks names the
 * thread and the turn that started it, and the helper itself as `helperThreadId`: the end of that turn does not end it.
 */
export interface ProgramRequest {
  readonly id: RequestId;
  readonly method: string;
  readonly params: unknown;
  /** Fires when the program stops waiting. */
  readonly signal?: AbortSignal;
}

export interface ToolResult {
  readonly success: boolean;
  readonly contentItems: readonly (
    | { readonly type: 'inputText'; readonly text: string }
    | { readonly type: 'inputImage' /** A data address. */; readonly imageUrl: string }
  )[];
}
