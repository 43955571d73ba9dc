import type { ToolBridge } from '../../backend/providers/clients/tool-bridge.ts';
import type { Application, Builders } from '../application.ts';

/** Its library is loaded with the first program that needs it. */
const createToolBridge = ({ teardown }: Application): ToolBridge => {
  const load = async () => {
    const { LocalMcpBridge } = await import('../../backend/agent/mcp/local-mcp-bridge.ts');
    const bridge = new LocalMcpBridge();
    teardown.push('connections', 'the tools of agent programs', () => bridge.close());
    return bridge;
  };
  let bridge: ReturnType<typeof load> | null = null;
  return {
    register: async (namespaces, call) => {
      bridge ??= load();
      return (await bridge).register(namespaces, call);
    },
  };
};

declare module '../application.ts' {
  interface Services {
    readonly toolBridge: ToolBridge;
  }
}

export const builders = { toolBridge: createToolBridge } satisfies Builders;

export const register = (): void => {};
