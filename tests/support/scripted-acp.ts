/** A small agent program that speaks the Agent Client Protocol. It answers each message with the settings that hold then. */
import { randomUUID } from 'node:crypto';
import { createInterface } from 'node:readline';

interface Call {
  readonly id?: number | string;
  readonly method: string;
  readonly params: { readonly sessionId?: string; readonly configId?: string; readonly value?: boolean | string };
}

const write = (message: object): void => void process.stdout.write(`${JSON.stringify({ jsonrpc: '2.0', ...message })}\n`);
const sessions = new Map<string, Record<string, boolean | string>>();

const configOptions = (sessionId: string) => {
  const chosen = sessions.get(sessionId);
  return [
    {
      id: 'tone',
      name: 'Tone',
      type: 'select',
      currentValue: chosen?.tone,
      options: ['dry', 'warm'].map((value) => ({ value, name: value })),
    },
    { id: 'sources', name: 'Name the sources', type: 'boolean', currentValue: chosen?.sources },
  ];
};

const answer = ({ method, params: { sessionId = '', configId = '', value = '' } }: Call): object => {
  switch (method) {
    case 'initialize':
      return { protocolVersion: 1, agentCapabilities: { loadSession: true }, authMethods: [] };
    case 'session/new': {
      const id = randomUUID();
      sessions.set(id, { tone: 'dry', sources: false });
      return { sessionId: id, configOptions: configOptions(id) };
    }
    case 'session/load':
      sessions.set(sessionId, { tone: 'dry', sources: false });
      return { configOptions: configOptions(sessionId) };
    case 'session/set_config_option':
      sessions.set(sessionId, { ...sessions.get(sessionId), [configId]: value });
      return { configOptions: configOptions(sessionId) };
    case 'session/prompt': {
      const text = `Settings: ${Object.values(sessions.get(sessionId) ?? {}).join(', ')}.`;
      const update = { sessionUpdate: 'agent_message_chunk', content: { type: 'text', text } };
      write({ method: 'session/update', params: { sessionId, update } });
      return { stopReason: 'end_turn' };
    }
    default:
      return {};
  }
};

for await (const line of createInterface(process.stdin)) {
  const call = JSON.parse(line) as Call;
  if (call.id !== undefined) write({ id: call.id, result: answer(call) });
}
