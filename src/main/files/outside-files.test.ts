import { mkdir, symlink, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { OutsideFiles } from './outside-files.ts';

test('the person decides on files elsewhere, once for each folder, and on credentials nobody', async () => {
  const folder = await temporaryFolder();
  await mkdir(join(folder, 'keys'));
  await writeFile(join(folder, 'keys/auth.json'), '{}');
  await symlink(join(folder, 'keys'), join(folder, 'link'));
  const asked: string[] = [];
  const answers = [false, true];
  const files = new OutsideFiles({
    closedPlaces: () => [join(folder, 'link')],
    ask: async (path) => {
      asked.push(path);
      return answers.shift()!;
    },
  });
  const closed = [join(folder, 'keys/auth.json'), join(homedir(), '.ssh/id_ed25519'), join(folder, 'notes.md')];
  expect(closed.map((path) => files.isClosed(path))).toEqual([true, true, false]);

  const show = (path: string, mayAsk = true) => files.mayShow(path, { mayAsk });
  expect(await show('/a/one.md', false)).toBe(false);
  // The second question has to wait for the answer to the first.
  expect(await Promise.all([show('/a/one.md'), show('/b/two.md')])).toEqual([false, false]);
  expect(await Promise.all([show('/a/one.md'), show('/a/two.md')])).toEqual([true, true]);
  expect(await show('/a/three.md', false)).toBe(true);
  expect(asked).toEqual(['/a/one.md', '/a/one.md']);
});
