import { expect, test } from 'vitest';
import { approvalRevoked } from './session-tool-approvals.ts';

const approve = { approval_mode: 'approve' };
const prompt = { approval_mode: 'prompt' };

test.each([
  ['nothing changed', { read: approve }, false],
  ['one more approval', { read: approve, write: approve }, false],
  ['one more that asks', { read: approve, write: prompt }, true],
  ['one that asks from now on', { read: prompt }, true],
  ['one that is gone', {}, true],
])('a session and its tools: %s', (_case, tools, isRevoked) => {
  expect(approvalRevoked([['server', { read: approve }]], [['server', tools]])).toBe(isRevoked);
});
