import { once } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { outsideImages } from './outside-images.ts';

test('a page’s picture request never reaches this computer or its network', async () => {
  let connections = 0;
  const server = createServer((socket) => {
    connections += 1;
    socket.destroy();
  }).listen(0);
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  for (const host of ['127.0.0.1', 'localhost', '[::1]', '[::ffff:127.0.0.1]', '0.0.0.0', '2130706433']) {
    const url = new URL(`https://${host}:${port}/picture.png`);
    expect(await outsideImages({ url, method: 'GET', resourceType: 'Image' } as never)).toMatchObject({ status: 404 });
  }
  expect(connections).toBe(0);
});
