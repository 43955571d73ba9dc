import { tmpdir } from 'node:os';
import type { ModelId, ReasoningEffort } from '@tevu/contracts/agents';
import { decodeRecord, requiredString } from '@tevu/contracts/decoder-kit';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import { markRegisteredSecrets } from '../../core/logger.ts';
import {
  type AgentProviderClient,
  ProviderClientOperationError,
  type ProviderNotification,
} from '../../providers/clients/contract.ts';
import { connectClient } from '../../providers/runtime/client-start.ts';

const START_TIMEOUT_MS = 30_000;

export interface TextRequest {
  readonly model: ModelId;
  readonly effort: ReasoningEffort;
  readonly instructions: string;
  readonly prompt: string;
  /** The JSON schema of the answer. Programs that know none go by the instructions. */
  readonly schema?: object;
}

const decodeStartedThread = (value: unknown): string =>
  requiredString(decodeRecord(decodeRecord(value, 'thread answer').thread, 'thread'), 'id');

/**
 * Codex starts the person's own tool servers with every session, and lets its model read files, unless each of them is switched off
 * by name. Other programs do not know the question.
 */
const withoutTools = (client: AgentProviderClient): Effect.Effect<object> =>
  client
    .request('config/read', {}, (value) => {
      const { mcp_servers: servers } = decodeRecord(decodeRecord(value, 'configuration answer').config, 'configuration');
      return Object.keys(isDynamicRecord(servers) ? servers : {});
    })
    .pipe(
      Effect.orElseSucceed(() => []),
      Effect.map((servers: readonly string[]) => ({
        web_search: 'disabled',
        features: { shell_tool: false, unified_exec: false },
        mcp_servers: Object.fromEntries(servers.map((name) => [name, { enabled: false }])),
      })),
    );

/** The last thing that the program says in its only turn. */
const onlyAnswer = (client: AgentProviderClient): Effect.Effect<string, ProviderClientOperationError> =>
  Effect.callback((resume) => {
    let answer = '';
    let trouble = 'The program gave no answer.';
    const fail = (cause: Error) => resume(Effect.fail(new ProviderClientOperationError({ cause })));
    const follow = ({ method, params }: ProviderNotification): void => {
      if (method === 'error') trouble = params.error?.message ?? params.message ?? trouble;
      if (method === 'item/completed' && params.item.type === 'agentMessage' && isString(params.item.text))
        answer = params.item.text;
      if (method !== 'turn/completed') return;
      if (params.turn.status === 'completed' && answer.trim() !== '') resume(Effect.succeed(answer));
      else fail(new Error(trouble));
    };
    const refuse = (): void => fail(new Error('The program asked for a tool.'));
    client.on('notification', follow).on('request', refuse).on('exit', fail);
    return Effect.sync(() => client.off('notification', follow).off('request', refuse).off('exit', fail));
  });

/**
 * One text that a model writes outside of every chat: it has no tools and no folder, and its session is not kept. The client is
 * new, and is stopped afterwards.
 */
export const generateText = (
  client: AgentProviderClient,
  { model, effort, instructions, prompt, schema }: TextRequest,
): Effect.Effect<string, ProviderClientOperationError> =>
  Effect.gen(function* () {
    yield* connectClient(client, START_TIMEOUT_MS);
    const reach = { cwd: tmpdir(), approvalPolicy: 'never' };
    const session = {
      ...reach,
      model,
      effort,
      sandbox: 'read-only',
      baseInstructions: instructions,
      dynamicTools: [],
      ephemeral: true,
      config: yield* withoutTools(client),
    };
    const threadId = yield* client.request('thread/start', session, decodeStartedThread);
    const turn = {
      ...reach,
      threadId,
      model,
      effort,
      input: [{ type: 'text', text: prompt }],
      ...(schema && { outputSchema: schema }),
    };
    const started = client.request('turn/start', turn, () => undefined);
    // It listens before the turn begins.
    const [answer] = yield* Effect.all([onlyAnswer(client), started], { concurrency: 'unbounded' });
    return markRegisteredSecrets(answer);
  }).pipe(Effect.ensuring(client.stop()));
