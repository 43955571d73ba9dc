import { request as openRequest } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import { TEAM_HEADERS } from '@tevu/contracts/team-protocol/headers';
import { expect, onTestFinished, test } from 'vitest';
import { TeamHttpServer } from './http-server.ts';
import type { TeamRequest } from './team-api.ts';

/** Sends its pieces with pauses between them; answers the status, or null when the connection was closed. */
const post = (port: number, path: string, pieces: readonly string[], pauseMs: number): Promise<number | null> =>
  new Promise((resolve, reject) => {
    const headers = { [TEAM_HEADERS.protocol]: '8', [TEAM_HEADERS.appVersion]: '1.0.0', 'Transfer-Encoding': 'chunked' };
    const request = openRequest({ port, host: '127.0.0.1', method: 'POST', path, headers }, (response) => {
      response.resume();
      resolve(response.statusCode!);
    });
    request.on('error', () => resolve(null));
    const send = async () => {
      for (const piece of pieces) {
        request.write(piece);
        await pause(pauseMs);
      }
      request.end();
    };
    send().catch(reject);
  });

test('a slow member is waited for as long as something moves, and the host may take its time', async () => {
  const answer = async ({ body, path, upload }: TeamRequest) => {
    if (path === '/json') return { status: 200, value: await body() };
    await pause(600);
    let size = 0;
    for await (const chunk of upload().chunks) size += chunk.length;
    return { status: size === 10 ? 201 : 500, value: {} };
  };
  const server = new TeamHttpServer({
    api: { answer, capabilities: new Set() },
    appVersion: '1.0.0',
    upgrade: (_request, socket) => socket.destroy(),
    patience: { json: 300, silence: 400 },
  });
  onTestFinished(() => server.stop());
  const port = await server.start(null);
  const pieces = Array.from('0123456789');
  await expect(post(port, '/json', pieces, 100)).resolves.toBe(408);
  await expect(post(port, '/json', ['{', '}'], 10)).resolves.toBe(200);
  await expect(post(port, '/file', pieces, 100)).resolves.toBe(201);
  await expect(post(port, '/file', pieces.slice(0, 2), 2000)).resolves.toBeNull();
});
