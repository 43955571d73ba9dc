import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { byteSource } from '@tevu/shell/byte-source';
import type { SchemeRequest } from '@tevu/shell/schemes';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { applicationPages } from './application-pages.ts';
import { contentPolicy, readSelfHostedSignalOrigin } from './content-policy.ts';

const request = (path: string): SchemeRequest => ({
  url: new URL(`https://app.tevu-app.internal${path}`),
  method: 'GET',
  headers: {},
  resourceType: 'Document',
  frameId: 'frame',
  body: null,
});

test('pages come from their folder, and nothing beside it does', async () => {
  const folder = await temporaryFolder();
  mkdirSync(join(folder, 'pages/assets'), { recursive: true });
  writeFileSync(join(folder, 'secret.html'), 'secret');
  writeFileSync(join(folder, 'pages/index.html'), 'workspace');
  writeFileSync(join(folder, 'pages/assets/A.HTML'), 'page');
  writeFileSync(join(folder, 'pages/assets/data.bin'), 'data');
  const serve = applicationPages(join(folder, 'pages'), 'policy');
  const answers: unknown[] = [];
  for (const path of [
    '/',
    '/assets/A.HTML',
    '/assets/data.bin',
    '/..%2Fsecret.html',
    '/%2e%2e/secret.html',
    '/%',
    '/assets',
    '/no',
  ]) {
    const { status = 200, headers, body = '' } = await serve(request(path));
    const source = byteSource(body);
    answers.push([status, headers?.['content-type'], (await buffer(source.read(0, source.size))).toString()]);
  }
  const missing = [404, undefined, 'Not found'];
  expect(answers).toEqual([
    [200, 'text/html; charset=utf-8', 'workspace'],
    [200, 'text/html; charset=utf-8', 'page'],
    [200, 'application/octet-stream', 'data'],
    missing,
    missing,
    missing,
    missing,
    missing,
  ]);
});

test('a page may load scripts from its own origin only, and a whole protocol for pictures only', () => {
  const options = { transferOrigin: 'http://127.0.0.1:5000', signalOrigins: ['wss://signal.example'] };
  for (const isPackaged of [true, false]) {
    const policy = contentPolicy({ ...options, isPackaged });
    const directives = new Map(policy.split('; ').map((text) => [text.split(' ')[0], text.split(' ').slice(1)]));
    expect(directives.get('script-src')).toEqual(["'self'", expect.stringMatching(/^'sha256-/)]);
    expect(directives.get('connect-src')).toEqual(expect.arrayContaining(['http://127.0.0.1:5000', 'wss://signal.example']));
    expect(directives.get('connect-src')?.includes('http://localhost:*')).toBe(!isPackaged);
    const open = Array.from(directives).filter(([, sources]) => sources.some((source) => /^(https?|wss?):$|^\*$/.test(source)));
    expect(open.map(([name]) => name)).toEqual(['img-src']);
  }
});

test('a self-hosted signalling service is named by its secure address', () => {
  const account = 'https://accounts.example';
  expect(readSelfHostedSignalOrigin(undefined, undefined)).toBeNull();
  expect(readSelfHostedSignalOrigin(account, 'wss://signal.example/path')).toBe('wss://signal.example');
  expect(() => readSelfHostedSignalOrigin('', 'wss://signal.example')).toThrow('needs TEVU_AUTH_API_URL');
  for (const address of ['ws://signal.example', 'wss://me@signal.example']) {
    expect(() => readSelfHostedSignalOrigin(account, address)).toThrow('must be a wss: URL without credentials');
  }
});
