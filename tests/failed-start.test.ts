/*
 * Starts the application under two conditions that prevent it from running, and checks that it
 * ends with code 1 and a message a person can use.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { ApplicationUnderTest } from './support/application.ts';

// Options are built by a function because the folder exists only once the test runs. In the first
// row the data folder would lie beneath a plain file, so it cannot be made.
test.each([
  ['its folder', 'cannot write to its data folder', (folder: string) => ({ userData: join(folder, 'file', 'data') })],
  [
    'the browser',
    'libmissing.so',
    (folder: string) => ({ userData: join(folder, 'data'), environment: { TEVU_BROWSER: join(folder, 'browser') } }),
  ],
])('a start that fails because of %s says what is wrong, where the data is and what to do', async (_, reason, optionsIn) => {
  const folder = await temporaryFolder();
  writeFileSync(join(folder, 'file'), '');
  writeFileSync(join(folder, 'browser'), '#!/bin/sh\necho "cannot open libmissing.so" >&2\nexit 127\n', { mode: 0o755 });
  const options = optionsIn(folder);
  await using application = new ApplicationUnderTest(options.userData, options);
  expect(await application.ended).toBe(1);
  for (const part of [reason, options.userData, 'docs/troubleshooting.md']) expect(application.output).toContain(part);
  // Neither stack lines nor a logged stack field may reach the person.
  expect(application.output).not.toMatch(/\n\s+at |"stack"/);
});
