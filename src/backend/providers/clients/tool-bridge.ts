/** How agent programs that take MCP servers reach the application's own tools. */
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ToolResult } from './contract.ts';

export interface BridgedTool {
  readonly name: string;
  readonly description: string;
  readonly inputSchema: unknown;
}
export interface ToolNamespace {
  readonly name: string;
  readonly tools: readonly BridgedTool[];
}

/** An HTTP server as the Agent Client Protocol writes it. */
export interface BridgeServer {
  readonly type: 'http';
  readonly name: string;
  readonly url: string;
  readonly headers: readonly { readonly name: string; readonly value: string }[];
}

export interface BridgedCall {
  readonly namespace: string;
  readonly tool: string;
  readonly callId: string;
  readonly arguments: unknown;
  /** Fires when the program no longer waits. */
  readonly signal: AbortSignal;
}

export interface BridgeRegistration {
  /** One for each namespace, in their order. Their headers hold secrets of the session. */
  readonly servers: readonly BridgeServer[];
  readonly close: () => void;
}

export interface ToolBridge {
  /** Whoever has the session's servers calls its tools, so each session gets its own. */
  register(namespaces: readonly ToolNamespace[], call: (call: BridgedCall) => Promise<ToolResult>): Promise<BridgeRegistration>;
}

/** The tools of a session, as `thread/start` declares them. */
export const toolNamespaces = (dynamicTools: unknown): ToolNamespace[] => {
  const namespaces = new Map<string, BridgedTool[]>();
  for (const tool of Array.isArray(dynamicTools) ? dynamicTools.filter(isDynamicRecord) : []) {
    const { namespace, name, description, inputSchema } = tool;
    if (!isString(namespace) || !isString(name)) continue;
    const tools = namespaces.get(namespace) ?? [];
    namespaces.set(namespace, [...tools, { name, description: isString(description) ? description : '', inputSchema }]);
  }
  return [...namespaces].map(([name, tools]) => ({ name, tools }));
};
