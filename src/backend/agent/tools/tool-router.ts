import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { errorMessage } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';
import { Cause, Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentProviderClient, ProgramRequest } from '../../providers/clients/contract.ts';
import type { AttentionRegistry } from '../attention/attention-registry.ts';
import { argumentProblems } from './argument-problems.ts';
import type { CatalogTool } from './catalogue/catalogue.ts';
import { catalogTool } from './catalogue/tool-names.ts';
import { describeTools, searchTools } from './discovery.ts';
import type { ToolAnswer, ToolCall, ToolHandlers } from './tool-call.ts';
import { ToolRefused, toolFailure, toolResult } from './tool-result.ts';

const logger = createTevuLogger('tools');

/** What every session is told of; agents find the others by search. */
const SESSION_TOOLS = ['ask_user', 'send_message', 'list_agents', 'remember', 'tool_search', 'tool_describe', 'tool_call'];

/** In one thread at the same time. Scripts of models can call tools in a loop, and each call costs everybody's time. */
const MOST_CALLS = 100;
const TOO_MANY_CALLS = 'Too many calls run already. Wait for their answers, then try again.';

/** A tool as `thread/start` declares it. */
export interface SessionTool {
  readonly namespace: string;
  readonly name: string;
  readonly description: string;
  readonly inputSchema: unknown;
}

export interface ToolRouterOptions {
  readonly attention: Pick<AttentionRegistry, 'surface'>;
  /** The agent and the chat of a turn that the client runs now. */
  readonly runningToolScope: (
    client: AgentProviderClient,
    externalThreadId: string,
    turnId: string,
  ) => { readonly agentId: string; readonly threadId: string } | null;
}

type Answer = ToolAnswer | Effect.Effect<ToolAnswer, unknown>;
type Handler = (call: ToolCall) => Answer | Promise<Answer>;

/** Answers whatever agent programs ask while they work: calls of the application's tools here, all else through a person. */
export class TevuToolRouter {
  readonly #options: ToolRouterOptions;
  readonly #handlers = new Map<string, Handler>();
  /** The calls that wait, each with the program's thread. A program may send one again meanwhile; the tool runs once. */
  readonly #running = new WeakMap<AgentProviderClient, Map<RequestId, unknown>>();

  constructor(options: ToolRouterOptions) {
    this.#options = options;
    const isOffered = (tool: CatalogTool) => this.#handlers.has(tool.name);
    this.add({
      tool_search: ({ input }) => toolResult(searchTools(input, isOffered)),
      tool_describe: ({ input }) => toolResult(describeTools(input, isOffered)),
      tool_call: (call) => this.#run(call, call.input.name, call.input.arguments ?? {}),
    });
  }

  /** Each area adds the tools of its service. A tool is offered from then on. */
  add(handlers: ToolHandlers): void {
    for (const [tool, handler] of Object.entries(handlers)) {
      const name = `tevu.${tool}`;
      if (this.#handlers.has(name)) throw new Error(`Two handlers for the tool ${name}.`);
      this.#handlers.set(name, handler as Handler);
    }
  }

  sessionTools(): SessionTool[] {
    return SESSION_TOOLS.flatMap((name) => {
      const tool = catalogTool(`tevu.${name}`);
      if (tool === null || !this.#handlers.has(tool.name)) return [];
      return [{ namespace: tool.namespace, name, description: tool.description, inputSchema: tool.inputSchema }];
    });
  }

  /** Never fails. Each request gets one answer, now or once a person gave it. */
  handle(client: AgentProviderClient, request: ProgramRequest): Effect.Effect<void> {
    const work =
      request.method === 'item/tool/call'
        ? this.#once(client, request)
        : Effect.sync(() => this.#options.attention.surface(client, request));
    return Effect.catchCause(work, (cause) =>
      Effect.sync(() => logger.error('A request of an agent program was not answered.', request.method, Cause.squash(cause))),
    );
  }

  #once(client: AgentProviderClient, request: ProgramRequest): Effect.Effect<void> {
    return Effect.suspend(() => {
      const running = this.#running.get(client) ?? new Map();
      if (running.has(request.id)) return Effect.void;
      const thread = isDynamicRecord(request.params) ? request.params.threadId : null;
      const ofThread = [...running.values()].filter((other) => other === thread);
      if (ofThread.length >= MOST_CALLS) return Effect.sync(() => client.respond(request.id, toolFailure(TOO_MANY_CALLS)));
      this.#running.set(client, running.set(request.id, thread));
      return this.#call(client, request).pipe(
        Effect.map((answer) => (answer === null ? undefined : client.respond(request.id, answer))),
        Effect.ensuring(Effect.sync(() => running.delete(request.id))),
      );
    });
  }

  #call(client: AgentProviderClient, request: ProgramRequest): Effect.Effect<ToolAnswer> {
    const { params, signal } = request;
    const place = isDynamicRecord(params) ? params : {};
    const { threadId: externalThreadId, turnId, callId, tool, namespace } = place;
    const isCall = [externalThreadId, turnId, callId, tool].every(isString);
    const scope = isCall ? this.#options.runningToolScope(client, externalThreadId as string, turnId as string) : null;
    if (scope === null) return Effect.succeed(toolFailure(sourceText('error.agent.toolRequestInvalid')));
    const name = isString(namespace) ? `${namespace}.${tool}` : String(tool);
    const call = { ...scope, turnId: String(turnId), callId: String(callId), client, request, input: null };
    const stopped = Effect.callback<ToolAnswer>((resume) => {
      const stop = () => resume(Effect.succeed(toolFailure('The call was cancelled.')));
      if (signal?.aborted) return stop();
      signal?.addEventListener('abort', stop, { once: true });
      return Effect.sync(() => signal?.removeEventListener('abort', stop));
    });
    const answer = Effect.suspend(() => this.#run(call, name, place.arguments)).pipe(
      Effect.catchCause((cause) => Effect.sync(() => this.#failure(name, Cause.squash(cause)))),
    );
    return Effect.raceFirst(answer, stopped);
  }

  #run(outer: ToolCall, name: string, input: unknown): Effect.Effect<ToolAnswer, unknown> {
    const tool = catalogTool(name);
    const handler = tool && this.#handlers.get(tool.name);
    if (!handler) return Effect.fail(new ToolRefused('There is no such Tevu tool. Find tools with tool_search.'));
    const checked = tool.input.safeParse(input, { reportInput: true });
    if (!checked.success) return Effect.fail(new ToolRefused(argumentProblems(checked.error)));
    const { request } = outer;
    const params = { ...(request.params as object), tool: tool.tool, arguments: checked.data };
    const answer = handler({ ...outer, input: checked.data, request: { ...request, params } });
    if (Effect.isEffect(answer)) return answer;
    return Effect.promise(async () => answer).pipe(
      Effect.flatMap((late) => (Effect.isEffect(late) ? late : Effect.succeed(late))),
    );
  }

  #failure(tool: string, failure: unknown): ToolAnswer {
    if (!(failure instanceof ToolRefused)) logger.warn('A tool failed.', { tool }, failure);
    return toolFailure(errorMessage(failure, 'Tevu could not finish this call.'));
  }
}
