import { chmod, mkdir, readdir, readFile, rename, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Effect } from 'effect';
import { beforeEach, expect, test } from 'vitest';
import { atomicWriter, privateDirectory, requireClosedDirectory, writeFileAtomically } from './atomic-files.ts';
import { runCauseEffect } from './effect-boundary.ts';
import { temporaryFolder } from './testing/temporary-folder.ts';

let folder: string;
beforeEach(async () => {
  folder = await temporaryFolder();
});
const modeOf = async (path: string): Promise<number> => (await stat(path)).mode & 0o777;
const held = Object.assign(new Error('The file is in use.'), { code: 'EBUSY' });

test('replaces the whole file, for its owner only, and makes missing folders on demand', async () => {
  const path = join(folder, 'one', 'two', 'state.json');
  await runCauseEffect(writeFileAtomically(path, 'old and long', { createDirectory: true }));
  await chmod(path, 0o666);
  await runCauseEffect(writeFileAtomically(path, 'new'));
  expect([await readFile(path, 'utf8'), await modeOf(path), await modeOf(join(folder, 'one'))]).toEqual(['new', 0o600, 0o700]);
});

test('waits for a file that another program holds, and only for that', async () => {
  const path = join(folder, 'state.json');
  let refusals = 2;
  const busyTwice = atomicWriter(async (from, to) => {
    if (refusals-- > 0) throw held;
    await rename(from, to);
  });
  await runCauseEffect(busyTwice(path, 'in the end'));
  expect(await readFile(path, 'utf8')).toBe('in the end');

  let attempts = 0;
  const alwaysBusy = atomicWriter(async () => {
    attempts++;
    throw held;
  });
  expect(await Effect.runPromise(Effect.flip(alwaysBusy(path, 'never')))).toMatchObject({ operation: 'rename', cause: held });
  expect(attempts).toBeGreaterThan(2);
  expect(await readdir(folder)).toEqual(['state.json']);
});

test('names the step that failed and leaves nothing behind', async () => {
  await mkdir(join(folder, 'taken', 'full'), { recursive: true });
  await writeFile(join(folder, 'file'), '');
  const failing = (path: string, createDirectory: boolean) =>
    Effect.runPromise(Effect.flip(writeFileAtomically(join(folder, path), '', { createDirectory })));
  expect((await failing('taken', false)).operation).toBe('rename');
  expect((await failing('missing/state.json', false)).operation).toBe('write');
  expect((await failing('file/below/state.json', true)).operation).toBe('directory');
  expect((await readdir(folder)).sort()).toEqual(['file', 'taken']);
});

test('a private folder is closed to everybody else', async () => {
  const path = join(folder, 'private');
  await expect(runCauseEffect(requireClosedDirectory(path))).rejects.toMatchObject({ code: 'ENOENT' });
  await runCauseEffect(privateDirectory(path));
  await runCauseEffect(requireClosedDirectory(path));
  await chmod(path, 0o750);
  await expect(runCauseEffect(privateDirectory(path))).rejects.toThrow('open to other users');
});
