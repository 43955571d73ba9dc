import { expect, test } from 'vitest';
import { temporaryMailbox } from '../../mailbox/testing/temporary-mailbox.ts';
import { checkUserSendReceipt, userSendKey, userSendScope } from './send-receipts.ts';

test('tells a sender whether a message arrived, and nobody else', async () => {
  const { mailbox, say } = await temporaryMailbox();
  say('ann', 'Hello', { idempotencyKey: userSendKey('mia', 'ann', 'one') });
  const now = Date.now() + 1000;
  const hoursAgo = (hours: number) => new Date(now - hours * 3_600_000).toISOString();
  const check = (input: object, senderId: string | null = 'mia', at = now) => {
    const asked = { agentId: 'ann', clientMessageId: 'one', senderScope: userSendScope('mia'), createdAt: hoursAgo(0), ...input };
    const result = checkUserSendReceipt(mailbox, asked, senderId, at);
    return result.outcome === 'unknown' ? result.reason : result.receipt.deliveries.length;
  };
  expect(check({})).toBe(1);
  expect(check({}, 'bob')).toBe('scope');
  expect(check({}, null)).toBe('scope');
  expect(check({ senderScope: userSendScope('bob') }, 'bob')).toBe('missing');
  expect(check({ clientMessageId: 'two' })).toBe('missing');
  expect([check({ createdAt: hoursAgo(12) }), check({ createdAt: hoursAgo(-1) }), check({ createdAt: 'soon' })]).toEqual(
    Array(3).fill('expired'),
  );
  const later = now + 25 * 3_600_000;
  expect(check({ createdAt: new Date(later).toISOString() }, 'mia', later)).toBe('missing');
});
