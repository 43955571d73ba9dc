import type { EndpointCaller } from '@tevu/contracts/ipc-endpoints/endpoint';
import { expect, test, vi } from 'vitest';
import { RequestDoor } from './requests.ts';

const { payload } = vi.hoisted(() => ({ payload: vi.fn() }));
vi.mock('@tevu/contracts/ipc-endpoints', async () => {
  const { decodeNothing, request } = await import('@tevu/contracts/ipc-endpoints/endpoint');
  const wire = { payload, answer: decodeNothing };
  const room = {
    any: request('plain', 'any', wire),
    main: request('plain', 'main', wire),
    frame: request('plain', 'main-frame', wire),
    overlays: request('plain', ['island', 'dock'], wire),
  };
  return { IPC_ENDPOINTS: { room } };
});

type Case = readonly [method: string, roles: readonly EndpointCaller[], isMainFrame: boolean, isAnswered: boolean];

test.each<Case>([
  ['any', ['pip'], true, true],
  ['main', ['main'], false, true],
  ['main', ['pip'], true, false],
  ['main', [], true, false],
  ['frame', ['main'], true, true],
  ['frame', ['main'], false, false],
  ['frame', ['dock'], true, false],
  ['overlays', ['dock'], true, true],
  ['overlays', ['main', 'owner'], true, false],
])('%s, asked by %j (main frame: %s), is answered: %s', async (method, roles, isMainFrame, isAnswered) => {
  const handler = vi.fn();
  payload.mockReset();
  const door = new RequestDoor<string>({ isTrusted: () => true, callersOf: () => roles, shownServerId: () => 'local' });
  const handlers = { any: handler, main: handler, frame: handler, overlays: handler };
  door.register('room' as never, handlers as never);
  const answer = door.answer({ window: 'window', isMainFrame, origin: '' }, `room:${method}`, ['payload']);
  if (isAnswered) await answer;
  else await expect(answer).rejects.toThrow('Rejected IPC request from another window.');
  // What a refused window sends is not even read.
  for (const step of [payload, handler]) expect(step).toHaveBeenCalledTimes(isAnswered ? 1 : 0);
});
