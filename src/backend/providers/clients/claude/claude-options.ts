/** With what a session of Claude starts. */
import type { CanUseTool, HookCallbackMatcher, Options, SpawnedProcess, SpawnOptions } from '@anthropic-ai/claude-agent-sdk';
import { Server } from '@modelcontextprotocol/sdk/server/index.js';
import { CallToolRequestSchema, ListToolsRequestSchema } from '@modelcontextprotocol/sdk/types.js';
import type { ToolResult } from '../contract.ts';
import type { BridgedCall, ToolNamespace } from '../tool-bridge.ts';
import type { ClaudeThreadConfig } from './claude-session.ts';

/** Ways to plan and to delegate past the application, which would not know of them. */
const FOREIGN_TOOLS = [
  ...['CronCreate', 'CronDelete', 'CronList', 'ScheduleWakeup', 'RemoteTrigger', 'Workflow'],
  ...['TeamCreate', 'TeamDelete', 'SendMessage'],
];

export interface ClaudeLaunch {
  readonly executable: string;
  readonly environment: NodeJS.ProcessEnv;
  readonly spawn: (options: SpawnOptions) => SpawnedProcess;
}

export interface ClaudeQueryParts {
  readonly sessionId: string;
  readonly isResumed: boolean;
  readonly config: ClaudeThreadConfig;
  readonly launch: ClaudeLaunch;
  readonly canUseTool: CanUseTool;
  readonly hooks: readonly HookCallbackMatcher[];
  readonly sandbox: Options['sandbox'] | null;
  readonly servers: Options['mcpServers'];
  readonly abort: AbortController;
}

const EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'] as const;

export const claudeQueryOptions = (parts: ClaudeQueryParts): Options => {
  const { abort, canUseTool, config, hooks, isResumed, launch, sandbox, servers, sessionId } = parts;
  const effort = EFFORTS.find((one) => one === config.effort);
  const shared: Options = {
    abortController: abort,
    cwd: config.cwd,
    pathToClaudeCodeExecutable: launch.executable,
    spawnClaudeCodeProcess: launch.spawn,
    ...(config.model !== null && { model: config.model }),
    ...(effort && { effort }),
    ...(isResumed ? { resume: sessionId } : { sessionId }),
    strictMcpConfig: true,
    permissionMode: config.hasReview ? 'auto' : 'default',
    includePartialMessages: true,
    persistSession: config.persistSession,
    canUseTool,
    settingsDelivery: 'initialize',
    env: {
      ...launch.environment,
      CLAUDE_AGENT_SDK_CLIENT_APP: 'tevu/0.1.0',
      CLAUDE_CODE_ENABLE_TODO_TOOLS: '1',
      CLAUDE_CODE_DISABLE_AUTO_MEMORY: '1',
    },
  };
  if (config.isProfile) return { ...shared, systemPrompt: config.instructions, tools: [], settingSources: [], mcpServers: {} };
  return {
    ...shared,
    systemPrompt: { type: 'preset', preset: 'claude_code', append: config.instructions },
    disallowedTools: FOREIGN_TOOLS,
    // What lies in a workspace is not trusted where it could widen the rights of an agent that is kept to it.
    settingSources: config.isWorkspaceOnly ? [] : ['user', 'project', 'local'],
    ...(config.isWorkspaceOnly && { managedSettings: { allowManagedHooksOnly: true } }),
    additionalDirectories: config.directories.filter((folder) => folder !== config.cwd),
    ...(sandbox && { sandbox }),
    ...(hooks.length > 0 && { hooks: { PreToolUse: [...hooks] } }),
    mcpServers: servers ?? {},
  };
};

const contentOf = (item: ToolResult['contentItems'][number]): object[] => {
  if (item.type === 'inputText') return [{ type: 'text', text: item.text }];
  const [, mimeType, data] = /^data:([^;,]+);base64,(.*)$/s.exec(item.imageUrl) ?? [];
  return mimeType === undefined ? [] : [{ type: 'image', mimeType, data }];
};

/** The application's own tools, inside of this process: no other program can call them. They are always in the prompt. */
export const createTevuServers = (
  namespaces: readonly ToolNamespace[],
  call: (call: BridgedCall) => Promise<ToolResult>,
): NonNullable<Options['mcpServers']> => {
  let calls = 0;
  return Object.fromEntries(
    namespaces.map(({ name, tools }) => {
      const server = new Server({ name, version: '0.1.0' }, { capabilities: { tools: {} } });
      // Claude asks the person in its own way.
      const offered = tools.filter((tool) => tool.name !== 'ask_user');
      server.setRequestHandler(ListToolsRequestSchema, () => ({
        tools: offered.map((tool) => ({
          name: tool.name,
          description: tool.description,
          inputSchema: tool.inputSchema as { type: 'object' },
          _meta: { 'anthropic/alwaysLoad': true },
        })),
      }));
      server.setRequestHandler(CallToolRequestSchema, async ({ params }, { signal }) => {
        calls += 1;
        const asked = {
          namespace: name,
          tool: params.name,
          callId: `claude-${calls}`,
          arguments: params.arguments ?? {},
          signal,
        };
        const { contentItems, success } = await call(asked);
        return { content: contentItems.flatMap(contentOf) as [], isError: !success };
      });
      // The library needs no more of a server than that it can be connected.
      return [name, { type: 'sdk', name, instance: server as never }];
    }),
  );
};
