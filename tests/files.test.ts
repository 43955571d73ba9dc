import { existsSync, readdirSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { expect, onTestFinished, test } from 'vitest';
import { startApplication } from './support/application.ts';

declare const tevu: BridgeObject;

/** Counts who comes; nobody should. */
const listeningServer = async () => {
  const visitors: string[] = [];
  const server = createServer((request, response) => {
    visitors.push(request.url ?? '');
    response.setHeader('access-control-allow-origin', '*').end();
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  return { address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, visitors };
};

/** Says so when it runs, and asks for things from outside in every way that needs no script, too. */
const hostileDocument = (name: string, address: string): string => `
  <meta http-equiv="refresh" content="1;url=${address}/${name}/refresh">
  <link rel="stylesheet" href="${address}/${name}/style.css">
  <style>@import "${address}/${name}/import.css"; body { background: url(${address}/${name}/background.png) }</style>
  <img src="${address}/${name}/image.png" onerror="top.postMessage('${name} ran', '*')">
  <iframe src="${address}/${name}/frame"></iframe>
  <form action="${address}/${name}/form"><button autofocus onfocus="this.click()">Go</button></form>
  <script>top.postMessage('${name} ran', '*'); fetch('${address}/${name}/fetch')</script>`;
const hostilePicture = (name: string, address: string): string =>
  `<svg xmlns="http://www.w3.org/2000/svg" onload="top.postMessage('${name} ran', '*')">
    <script>top.postMessage('${name} ran', '*')</script><image href="${address}/${name}/image.png" width="9" height="9"/></svg>`;

test('files of chats keep their place, come in parts, and run and load nothing', async () => {
  await using application = await startApplication();
  const { address, visitors } = await listeningServer();
  const { page, userData } = application;
  const files = [
    { name: '../../../outside.html', mimeType: 'text/html', text: hostileDocument('html', address) },
    { name: 'picture.svg', mimeType: 'image/svg+xml', text: hostilePicture('svg', address) },
    {
      name: 'page.xhtml',
      mimeType: 'application/xhtml+xml',
      text: `<html xmlns="http://www.w3.org/1999/xhtml">${hostilePicture('xhtml', address)}</html>`,
    },
    { name: 'song.mp3', mimeType: 'audio/mpeg', text: '0123456789' },
  ];
  const attached = await page.evaluate(async (given) => {
    const data = given.map(({ text, ...file }) => ({ ...file, bytes: new TextEncoder().encode(text) }));
    return tevu.agent.importAttachmentData(data);
  }, files);
  expect(attached.map(({ name, kind }) => [name, kind])).toEqual([
    ['outside.html', 'file'],
    ['picture.svg', 'file'],
    ['page.xhtml', 'file'],
    ['song.mp3', 'file'],
  ]);
  expect(existsSync(join(userData, '..', 'outside.html'))).toBe(false);
  expect(readdirSync(join(userData, 'Transfers'))).toHaveLength(4);

  const documents = attached.slice(0, 3).map(({ previewUrl }) => previewUrl);
  const heard = await page.evaluate(`(async () => {
    const messages = [];
    addEventListener('message', ({ data }) => messages.push(data));
    await Promise.all(${JSON.stringify(documents)}.map((source) => {
      const frame = Object.assign(document.createElement('iframe'), { src: source });
      document.body.append(frame);
      return new Promise((loaded) => frame.addEventListener('load', loaded));
    }));
    // longer than the documents wait before they want to leave
    await new Promise((later) => setTimeout(later, 1500));
    return messages;
  })()`);
  expect(heard).toEqual([]);
  expect(visitors).toEqual([]);

  const part = await page.evaluate(async (source) => {
    const answer = await fetch(source ?? '', { headers: { range: 'bytes=3-5' } });
    return [answer.status, answer.headers.get('content-type'), await answer.text()];
  }, attached[3]!.previewUrl);
  expect(part).toEqual([206, 'audio/mpeg', '345']);
});
