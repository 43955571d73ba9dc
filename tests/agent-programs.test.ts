import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

declare const tevu: BridgeObject;

const isRunning = (processId: number): boolean => {
  try {
    return process.kill(processId, 0);
  } catch {
    return false;
  }
};

it.each(['stop', 'kill'] as const)('a person’s Codex is connected by itself and ends with the application: %s', async (end) => {
  const codex = await installScriptedCodex(await temporaryFolder());
  await using application = await startApplication({ environment: codex.environment });
  await eventually(async () => expect(await codex.received('account/read')).toHaveLength(1));
  const status = await application.page.evaluate(() => tevu.refreshAgentProviders({ automatic: false }));
  expect(status).toMatchObject({ phase: 'ready', auth: { kind: 'apiKey' } });
  expect(status.providers).toContainEqual(expect.objectContaining({ id: 'codex', state: 'available' }));
  const processId = await codex.processId();
  expect(isRunning(processId)).toBe(true);
  await application[end]();
  await eventually(() => expect(isRunning(processId)).toBe(false));
});
