import { chmod, mkdir, readdir, readFile, stat, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { ActionAudit } from './action-audit.ts';

test('lines come whole and in order into a private file, of which the newest parts stay', async () => {
  const folder = await temporaryFolder();
  const path = join(folder, 'private', 'actions.jsonl');
  const audit = await ActionAudit.open(path, { forbiddenRoots: [join(folder, 'agents')], maxBytes: 100, keep: 2 });
  const [first, second] = await Promise.all([audit.begin({ tool: 'one' }), audit.begin({ tool: 'two' })]);
  const lines = async (name = path) =>
    (await readFile(name, 'utf8'))
      .trimEnd()
      .split('\n')
      .map((line) => JSON.parse(line));
  expect(await lines()).toEqual([
    { id: first, phase: 'begin', tool: 'one' },
    { id: second, phase: 'begin', tool: 'two' },
  ]);
  await chmod(path, 0o644);
  for (let count = 0; count < 8; count += 1) await audit.finish(first, { outcome: 'done' });
  expect((await readdir(join(folder, 'private'))).sort()).toEqual(['actions.jsonl', 'actions.jsonl.1', 'actions.jsonl.2']);
  expect(await lines()).toMatchObject([{ id: first, phase: 'final', outcome: 'done' }]);
  if (process.platform !== 'win32')
    expect([(await stat(path)).mode & 0o777, (await stat(join(folder, 'private'))).mode & 0o777]).toEqual([0o600, 0o700]);
});

test.skipIf(process.platform === 'win32')('the file lies where no agent reaches it, whatever links say', async () => {
  const folder = await temporaryFolder();
  const agents = join(folder, 'agents');
  await mkdir(join(agents, 'inner'), { recursive: true });
  await symlink(join(agents, 'inner'), join(folder, 'link'));
  const open = (path: string) => ActionAudit.open(path, { forbiddenRoots: [agents] });
  await expect(open('actions.jsonl')).rejects.toThrow('must be absolute');
  await expect(open(join(folder, 'link', 'new', 'actions.jsonl'))).rejects.toThrow("outside the agents' folders");
  await mkdir(join(folder, 'elsewhere'));
  await symlink(join(folder, 'elsewhere'), join(folder, 'other'));
  const linked = await open(join(folder, 'other', 'actions.jsonl'));
  await expect(linked.begin({})).rejects.toThrow('the audit folder is a link');
  await expect((await open(join(folder, 'elsewhere'))).begin({})).rejects.toThrow();
  await expect(linked.begin({})).rejects.toThrow('the audit folder is a link');
});
