import { Effect } from 'effect';
import { expect, test } from 'vitest';
import { causeHelpers, runCauseEffect, wrappingFailure } from './effect-boundary.ts';

class InnerFailed extends wrappingFailure('InnerFailed') {}
class OuterFailed extends wrappingFailure('OuterFailed') {}
const inner = causeHelpers(InnerFailed);
const outer = causeHelpers(OuterFailed);
const foreign = new Error('The disk is gone.');
const fail = (): never => {
  throw foreign;
};

type AnyFailed = InnerFailed | OuterFailed;
test.each<[string, Effect.Effect<unknown, AnyFailed>]>([
  ['a rejected promise', inner.io(() => Promise.reject(foreign))],
  ['a throw while starting', inner.io(fail)],
  ['a throw', inner.sync(fail)],
  ['the failure of another component', outer.rewrap(inner.sync(fail))],
])('%s becomes the cause of the own failure, and of the rejection', async (_what, effect) => {
  const failure = await Effect.runPromise(Effect.flip(effect));
  expect(failure).toMatchObject({ cause: foreign, message: 'The disk is gone.' });
  await expect(runCauseEffect(effect)).rejects.toBe(foreign);
});

test('what is no typed failure rejects as it is', async () => {
  await expect(runCauseEffect(Effect.sync(fail))).rejects.toBe(foreign);
  await expect(runCauseEffect(Effect.fail('refused'))).rejects.toBe('refused');
  expect(await runCauseEffect(Effect.succeed(7))).toBe(7);
});
