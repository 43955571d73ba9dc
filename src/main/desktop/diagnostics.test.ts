import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { freshApplication } from '../testing/fresh-application.ts';
import { exportDiagnostics } from './diagnostics.ts';

test('the report of an installation counts what there is and holds nothing that anybody wrote', async () => {
  const application = await freshApplication();
  const face = { avatarSeed: 'fox', avatarHue: null, avatarUrl: null };
  const { agents } = application.services;
  const { id } = await runCauseEffect(agents.workspaces.create({ name: 'Planted name', description: 'Planted secret', ...face }));
  const folder = await temporaryFolder();
  let proposed = '';
  const choose = async (name: string) => {
    proposed = name;
    return join(folder, 'report.json');
  };
  expect(await exportDiagnostics(application, async () => null)).toBe(false);
  expect(await exportDiagnostics(application, choose)).toBe(true);
  expect(proposed).toBe(`Tevu-diagnostics-${new Date().toISOString().slice(0, 10)}.json`);
  const text = await readFile(join(folder, 'report.json'), 'utf8');
  const deliveries = { queued: 0, starting: 0, running: 0, completed: 0, failed: 0, interrupted: 0, cancelled: 0 };
  expect(JSON.parse(text)).toMatchObject({ schemaVersion: 5, agent: { agentCount: 1, queues: [{ agentId: id, deliveries }] } });
  expect(text).not.toMatch(/Planted/);
  expect(text).not.toContain(application.folders.userData);
  await application.teardown.runAll();
});
