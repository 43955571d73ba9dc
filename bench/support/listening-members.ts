/** The programs of many members, in a thread of their own: what they take must not count as the host's. */
import { parentPort, workerData } from 'node:worker_threads';
import { TEAM_CURRENT_CAPABILITIES } from '@tevu/contracts/team-protocol/capabilities';
import { encodeClientEvent } from '@tevu/contracts/team-protocol/client-events';
import { EVENTS_PATH, EVENTS_SUBPROTOCOL, TOKEN_SUBPROTOCOL } from '@tevu/contracts/team-protocol/headers';
import { WebSocket } from 'ws';

export interface ListeningMembers {
  readonly apiUrl: string;
  readonly token: string;
  readonly sockets: number;
}
const { apiUrl, token, sockets } = workerData as ListeningMembers;

/** For each piece of text, how long it took from the agent to the member. */
const delays: number[] = [];
const scope = encodeClientEvent({
  type: 'agent-event-scope',
  includeConversations: true,
  capabilities: [...TEAM_CURRENT_CAPABILITIES],
});

const listen = async (): Promise<void> => {
  const socket = new WebSocket(`${apiUrl.replace('http', 'ws')}${EVENTS_PATH}`, [EVENTS_SUBPROTOCOL, TOKEN_SUBPROTOCOL + token]);
  socket.on('message', (data) => {
    const text = String(data);
    if (!text.includes('conversation-delta')) return;
    // The first mark is the oldest text in the event.
    const [, sentAt] = /@(\d+)@/.exec(text) ?? [];
    if (sentAt) delays.push(Date.now() - Number(sentAt));
  });
  await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
  socket.send(scope);
};
await Promise.all(Array.from({ length: sockets }, listen));
parentPort?.postMessage('ready');
parentPort?.on('message', () => parentPort?.postMessage(delays));
