import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ExternalLinkTarget } from '@tevu/contracts/external-links';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { decodeMacBrowsers, ExternalLinkOpener, ExternalLinkPreferenceStore } from './external-links.ts';

test('a link opens in the chosen program with its options, and in the usual one when that fails', async () => {
  const folder = await temporaryFolder();
  const program = join(folder, 'my browser');
  const log = join(folder, 'log');
  await writeFile(program, `#!/bin/sh\nprintf '%s|' "$@" > '${log}'\n`, { mode: 0o755 });
  const told: string[] = [];
  let target: ExternalLinkTarget = { kind: 'app', path: `"${program}" --new 'a b'` };
  const opener = new ExternalLinkOpener({
    preference: () => ({ target }),
    platform: 'linux',
    openDefault: async (address) => void told.push(address),
    onFallback: (name) => told.push(name),
  });
  await opener.open('https://a.example/x y');
  await expect.poll(() => readFile(log, 'utf8').catch(() => '')).toBe('--new|a b|https://a.example/x%20y|');
  await opener.open('mailto:ann@a.example');
  target = { kind: 'app', path: '/nowhere/fox --new' };
  await opener.open('https://a.example/');
  target = { kind: 'default' };
  await opener.open('https://b.example/');
  expect(told).toEqual(['mailto:ann@a.example', 'https://a.example/', 'fox', 'https://b.example/']);
});

test('only installed browsers are offered, once each', () => {
  const app = (name: string, folder = '/Applications') => ({ name: `${name}.app`, path: `${folder}/${name}.app` });
  const browsers = [
    app('Fox'),
    app('Fox', '/Old'),
    app('Disk', '/Volumes/x'),
    app('Hidden', '/a/.b'),
    app('Tevu'),
    app('Ape'),
    {},
  ];
  const found = decodeMacBrowsers(
    { browsers, defaultBrowser: app('Disk', '/Volumes/x') },
    '/Applications/Tevu.app/Contents/node',
  );
  expect(found.browsers.map(({ path }) => path)).toEqual(['/Applications/Ape.app', '/Applications/Fox.app']);
  expect(found.defaultBrowser?.name).toBe('Disk');
  expect(() => decodeMacBrowsers({})).toThrow('Invalid browser list.');
});

test('the choice outlives a restart, and a file of another version holds none', async () => {
  const path = join(await temporaryFolder(), 'external-links.json');
  const load = async () => {
    const store = new ExternalLinkPreferenceStore(path);
    await runCauseEffect(store.load());
    return store;
  };
  const target = { kind: 'app', path: 'fox' } as const;
  const store = await load();
  await runCauseEffect(store.update(() => ({ target })));
  expect((await load()).get()).toEqual({ target });
  await writeFile(path, JSON.stringify({ version: 2, target }));
  expect((await load()).get()).toEqual({ target: { kind: 'default' } });
});
