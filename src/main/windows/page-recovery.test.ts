import { expect, test } from 'vitest';
import { PageRecovery } from './page-recovery.ts';

const CRASH = { reason: 'crashed', exitCode: 1 };
const MINUTE = 60_000;

const recovery = () => {
  const page = { now: 0, canReload: true, reloads: 0, failures: 0 };
  const recovered = new PageRecovery({
    canReload: () => page.canReload,
    reload: () => (page.reloads += 1),
    showFailure: () => (page.failures += 1),
    now: () => page.now,
  });
  return { page, recovered };
};

test('a page that keeps ending is given up once, until the person asks', () => {
  const { page, recovered } = recovery();
  for (let exit = 0; exit < 6; exit += 1) {
    recovered.loaded();
    recovered.gone(CRASH);
  }
  expect(page).toMatchObject({ reloads: 3, failures: 1 });
  recovered.restart();
  recovered.gone(CRASH);
  expect(page).toMatchObject({ reloads: 5, failures: 1 });
});

test('a minute of life after loading begins a new count; loading alone does not', () => {
  const { page, recovered } = recovery();
  for (let exit = 0; exit < 8; exit += 1) {
    recovered.loaded();
    page.now += MINUTE;
    recovered.gone(CRASH);
  }
  expect(page).toMatchObject({ reloads: 8, failures: 0 });
  for (let exit = 0; exit < 3; exit += 1) {
    page.now += MINUTE;
    recovered.gone(CRASH);
  }
  expect(page).toMatchObject({ reloads: 10, failures: 1 });
});

test('an orderly end, and one on the way out, count for nothing', () => {
  const { page, recovered } = recovery();
  for (let exit = 0; exit < 5; exit += 1) recovered.gone({ reason: 'clean-exit', exitCode: 0 });
  page.canReload = false;
  for (let exit = 0; exit < 5; exit += 1) recovered.gone(CRASH);
  expect(page).toMatchObject({ reloads: 0, failures: 0 });
});
