import { readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { temporaryFolder } from '../core/testing/temporary-folder.ts';
import { isValidAvatarImage } from './avatar-image.ts';
import { LOCAL_ACCOUNT_EMAIL, LocalAccountManager } from './local-account.ts';

const png = (length: number): Uint8Array => {
  const bytes = new Uint8Array(length);
  bytes.set([137, 80, 78, 71, 13, 10, 26, 10]);
  return bytes;
};

let path: string;
beforeEach(async () => {
  path = join(await temporaryFolder(), 'new', 'account.json');
});

test('callers at the first start make one account, which keeps its id', async () => {
  const manager = new LocalAccountManager(path);
  const [one, other] = await Promise.all([runCauseEffect(manager.load()), runCauseEffect(manager.updateName('  Ada  '))]);
  expect(one).toMatchObject({ email: LOCAL_ACCOUNT_EMAIL, avatarUrl: null, localOnly: true });
  expect(other).toEqual({ ...one, name: 'Ada' });
  expect(await runCauseEffect(new LocalAccountManager(path).load())).toEqual(other);
  await rm(path);
  expect(await runCauseEffect(manager.load())).toEqual(other);
});

test('name and picture are changed side by side, and taken away again', async () => {
  const manager = new LocalAccountManager(path);
  await Promise.all([
    runCauseEffect(manager.updateName('Ada')),
    runCauseEffect(manager.updateAvatar({ mimeType: 'image/png', bytes: png(9) })),
  ]);
  const both = await runCauseEffect(new LocalAccountManager(path).load());
  expect(both).toMatchObject({ name: 'Ada', avatarUrl: 'data:image/png;base64,iVBORw0KGgoA' });
  await expect(runCauseEffect(manager.updateAvatar({ mimeType: 'image/png', bytes: png(524_289) }))).rejects.toThrow(
    '512 KB or less',
  );
  await runCauseEffect(manager.updateAvatar(null));
  expect(await runCauseEffect(manager.updateName('  '))).toEqual({ ...both, name: null, avatarUrl: null });
});

test.each(['{', '[]', '{"version":2,"id":"x"}', '{"version":1,"id":""}'])(
  'a damaged file %s is reported and left alone',
  async (content) => {
    await runCauseEffect(new LocalAccountManager(path).load());
    await writeFile(path, content);
    await expect(runCauseEffect(new LocalAccountManager(path).updateName('Ada'))).rejects.toThrow();
    expect(await readFile(path, 'utf8')).toBe(content);
  },
);

test('a picture of an unknown type costs only itself', async () => {
  await runCauseEffect(new LocalAccountManager(path).load());
  await writeFile(path, '{"version":1,"id":"x","name":"Ada","avatar":{"mimeType":"image/gif","base64":"R0lG"}}');
  expect(await runCauseEffect(new LocalAccountManager(path).load())).toMatchObject({ id: 'x', name: 'Ada', avatarUrl: null });
});

test.each([
  ['image/png', png(524_288), true],
  ['image/png', png(524_289), false],
  ['image/png', Uint8Array.of(255, 216, 255, 0), false],
  ['image/jpeg', Uint8Array.of(255, 216, 255, 0), true],
  ['image/jpeg', new Uint8Array(), false],
  ['image/webp', Buffer.from('RIFF....WEBPVP8 '), true],
  ['image/webp', Buffer.from('RIFF....WAVEfmt '), false],
  ['image/gif', Buffer.from('GIF89a'), false],
])('a valid %s: case %#', (mimeType, bytes, expected) => expect(isValidAvatarImage(mimeType, bytes)).toBe(expected));
