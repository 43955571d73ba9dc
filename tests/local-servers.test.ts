/*
 * Asks for six further servers at once, checks that five are granted and run as processes, then
 * kills the application and waits until those processes are gone. They are found by their command
 * lines under `/proc`, which ties the test to Linux.
 */
import { readdir, readFile } from 'node:fs/promises';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { expect, test } from 'vitest';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';

declare const tevu: BridgeObject;

const localServersIn = async (folder: string): Promise<string[]> => {
  const ids = (await readdir('/proc')).filter((entry) => /^\d+$/.test(entry));
  // A process can end between the listing and the reading. Its empty line then matches nothing.
  const lines = await Promise.all(ids.map((id) => readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '')));
  return lines.filter((line) => line.includes(`${folder}/local-servers/`));
};

test('five further servers run beside the application, and none outlives it', async () => {
  await using application = await startApplication();
  // Turns a refusal into its message, so that `Promise.all` yields six answers instead of
  // rejecting at the first failure.
  const create = (name: string) =>
    application.page.evaluate(
      (chosen) =>
        tevu.localServers.create({ name: chosen }).then(
          () => 'created',
          (failure: Error) => failure.message,
        ),
      name,
    );
  const answers = await Promise.all([1, 2, 3, 4, 5, 6].map((number) => create(`Server number ${number}`)));
  expect(answers.filter((answer) => answer === 'created')).toHaveLength(5);
  expect(answers.join()).toContain('5 more servers');
  expect(await localServersIn(application.userData)).toHaveLength(5);
  await application.kill();
  await eventually(async () => expect(await localServersIn(application.userData)).toEqual([]));
});
