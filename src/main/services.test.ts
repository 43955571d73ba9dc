import { expect, test } from 'vitest';
import { serviceNames } from './services.ts';
import { freshApplication } from './testing/fresh-application.ts';

test.each(serviceNames)('%s can be the first service that is built', async (name) => {
  const { services, teardown } = await freshApplication();
  expect(services[name]).toBeDefined();
  await teardown.runAll();
});
