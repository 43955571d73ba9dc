import { formatDirectServerCode, parseDirectServerCode } from '@tevu/contracts/direct-server-code';
import { expect, test } from 'vitest';
import { createHostKeys, hostFingerprint, hostIdForKey, idFromText, isSignedBy, signText } from './host-keys.ts';

test('a host is known by its key, however the key is written, and only its own signature passes', () => {
  const [host, other] = [createHostKeys(), createHostKeys()];
  expect(hostFingerprint(host.publicKey.replaceAll('\n', '\r\n'))).toBe(hostFingerprint(host.publicKey));
  expect(hostFingerprint(host.publicKey)).toHaveLength(43);
  expect(hostIdForKey(host.publicKey)).toMatch(/^[0-9a-f]{8}-[0-9a-f]{4}-8[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/);
  const signature = signText(host.privateKey, 'challenge');
  expect(isSignedBy(host.publicKey, 'challenge', signature)).toBe(true);
  expect(isSignedBy(host.publicKey, 'another', signature)).toBe(false);
  expect(isSignedBy(other.publicKey, 'challenge', signature)).toBe(false);
  expect(idFromText('tevu-project-owner:ann')).toBe(idFromText('tevu-project-owner:ann'));
});

const code = { server: 'ä', fingerprint: 'print', invite: 'token', port: 47_310 };
const written = (value: unknown): string => `tevu-direct-v1:${Buffer.from(JSON.stringify(value)).toString('base64url')}`;
test.each([
  [formatDirectServerCode(code), code],
  [` ${written({ ...code, more: 1 })}\n`, code],
  [written({ ...code, port: 0 }), null],
  [written({ ...code, port: '22' }), null],
  [written({ ...code, server: 'x'.repeat(129) }), null],
  [written([]), null],
  ['tevu-direct-v1:', null],
  ['tevu-direct-v1:%%%', null],
  ['tevu-direct-v2:e30', null],
])('a direct code: %s', (text, expected) => expect(parseDirectServerCode(text)).toEqual(expected));
