import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

let folder = '';
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'tevu-agent-programs-'));
});
afterAll(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }));

const isRunning = (processId: number): boolean => {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
};

it.each(['stop', 'kill'] as const)('a person’s Codex is connected by itself and ends with the application: %s', async (end) => {
  const codex = await installScriptedCodex(folder);
  await using application = await startApplication({ environment: codex.environment });
  await eventually(async () => expect(await codex.received('account/read')).toHaveLength(1));
  const status = await application.page.evaluate(() => window.tevu.refreshAgentProviders({ automatic: false }));
  expect(status).toMatchObject({ phase: 'ready', auth: { kind: 'apiKey' }, providers: [{ id: 'codex', state: 'available' }] });
  const processId = await codex.processId();
  expect(isRunning(processId)).toBe(true);
  await application[end]();
  await eventually(() => expect(isRunning(processId)).toBe(false));
});
