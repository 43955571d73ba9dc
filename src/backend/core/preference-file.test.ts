import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { integer, literal, REFUSED, record } from '@tevu/contracts/decoder-kit';
import { beforeEach, expect, test } from 'vitest';
import { runCauseEffect } from './effect-boundary.ts';
import { PreferenceStore } from './preference-file.ts';
import { temporaryFolder } from './testing/temporary-folder.ts';

const rule = record({ version: literal(1), size: integer(1) });
const storeAt = (path: string) =>
  new PreferenceStore({
    path,
    defaultValue: { size: 5 },
    decode: (value) => {
      const read = rule.read(value);
      return read === REFUSED ? null : { size: read.size };
    },
  });

let path: string;
beforeEach(async () => {
  path = join(await temporaryFolder(), 'size.json');
});

test.each([
  ['missing', null],
  ['empty', ''],
  ['damaged', '{'],
  ['of another version', '{"version":2,"size":9}'],
])('a file that is %s leaves the default, and is left as it is', async (_kind, content) => {
  if (content !== null) await writeFile(path, content);
  const store = storeAt(path);
  await runCauseEffect(store.load());
  expect(store.get()).toEqual({ size: 5 });
  expect(await readFile(path, 'utf8').catch(() => null)).toBe(content);
});

test('any other failure to read is reported', async () => {
  await mkdir(path);
  await expect(runCauseEffect(storeAt(path).load())).rejects.toMatchObject({ code: 'EISDIR' });
});

test('changes are written and announced in the order in which they were made', async () => {
  const store = storeAt(path);
  const heard: number[] = [];
  store.subscribe(() => {
    throw new Error('A listener of its own kind.');
  });
  store.subscribe(({ size }) => heard.push(size));
  await Promise.all([1, 2, 3].map((size) => runCauseEffect(store.set({ size }))));
  await runCauseEffect(store.update((current) => current));
  store.get().size = 99;
  const reopened = storeAt(path);
  await runCauseEffect(reopened.load());
  expect([store.get(), reopened.get(), heard]).toEqual([{ size: 3 }, { size: 3 }, [1, 2, 3]]);
});

test('a failed write changes nothing', async () => {
  const store = storeAt(join(path, 'missing', 'size.json'));
  await expect(runCauseEffect(store.set({ size: 7 }))).rejects.toMatchObject({ code: 'ENOENT' });
  expect(store.get()).toEqual({ size: 5 });
});
