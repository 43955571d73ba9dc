/*
 * Checks how records that carry passwords, tokens and keys are decoded: which forms are refused,
 * what is dropped on the way, and that an error never repeats the secret it was given. The first
 * group feeds one recognisable secret through several parsers and searches their messages for it.
 * The second makes real keys with Node's crypto at run time and damages them in small ways, so
 * that each refusal comes from a single difference. The Ed25519 key made there also serves the
 * claim status at the end.
 */
import { generateKeyPairSync } from 'node:crypto';
import { describe, expect, it } from 'vitest';
import { isBrowserSecretRequest, parseBrowserSecretResponse, parseLocalBrowserSecretResponse } from './browser-requests.ts';
import { isEd25519HostPublicKey } from './host-key-handover.ts';
import { decodeLocalMessagingConfigureInput } from './local-messaging.ts';
import {
  decodeCorrelatedServerClaim,
  decodeServerClaimEscrow,
  decodeServerClaimRecoveryPublicKey,
  decodeServerClaimStatus,
} from './server-claims.ts';
import { hostVaultItem } from './vault-items.ts';

/**
 * The pattern in the refusal test spells this word out again, so the two must change together, or
 * the search for a leak finds nothing.
 */
const SECRET = 'correct-horse';
const answer = { requestId: 1, agentId: 'a' };
/**
 * Says that a password exists without containing it; the list cases below add the `password` key
 * itself, once filled and once null.
 */
const login = { id: 'l', kind: 'login', website: 'a.example', username: 'ada', notes: '', hasPassword: true };
const uuid = '3f2b8c1e-5d4a-4b6c-8d7e-9f0a1b2c3d4e';

describe('a secret', () => {
  // Each row spoils one thing. The endless secret is 13 characters repeated 400 times, 5,200 in
  // all, and the rows with a surplus key put the secret where a careless message would quote it.
  it.each([
    ['no secret', parseBrowserSecretResponse, { ...answer, decision: 'submit', secret: '' }],
    ['an endless one', parseBrowserSecretResponse, { ...answer, decision: 'submit', secret: SECRET.repeat(400) }],
    ['another decision', parseBrowserSecretResponse, { ...answer, decision: SECRET, secret: SECRET }],
    [
      'a wish to keep what was not given',
      parseLocalBrowserSecretResponse,
      { ...answer, decision: 'takeover', saveToVault: true },
    ],
    ['an unclear wish', parseLocalBrowserSecretResponse, { ...answer, decision: 'submit', secret: SECRET, saveToVault: false }],
    ['a key too many', decodeLocalMessagingConfigureInput, { platform: 'slack', token: SECRET, destinations: [], name: SECRET }],
    ['a password in a list', hostVaultItem, { ...login, password: SECRET }],
    ['even an empty one', hostVaultItem, { ...login, password: null }],
  ])('is refused without being repeated: %s', (_name, decode, value) => {
    // The message must start with "Invalid " and end with a full stop, and the negative lookahead
    // fails it if the secret stands anywhere between.
    expect(() => decode(value)).toThrow(/^Invalid (?!.*correct-horse).*\.$/);
  });

  it('goes only where it was asked for', () => {
    // A secret sent along with a cancel is dropped without an error, so a refusal by the person
    // can't pass one on.
    expect(parseBrowserSecretResponse({ ...answer, decision: 'cancel', secret: SECRET })).toEqual({
      ...answer,
      decision: 'cancel',
    });
    const kept = { ...answer, decision: 'submit', secret: SECRET, saveToVault: true };
    expect(parseLocalBrowserSecretResponse(kept)).toEqual(kept);
    // The general parser gives back everything but `saveToVault`, which only the local one lets
    // through.
    const { saveToVault: _saveToVault, ...given } = kept;
    expect(parseBrowserSecretResponse(kept)).toEqual(given);
  });

  // An origin has one written form, and each of these misses it: a closing slash, a capital in the
  // host, plain http, the default port spelled out, a path. The rest of the request stays the
  // same.
  it.each(['https://a.example/', 'https://A.example', 'http://a.example', 'https://a.example:443', 'https://a.example/login'])(
    'is never asked for on %s',
    (origin) => expect(isBrowserSecretRequest({ method: 'otp', digits: 6, origin })).toBe(false),
  );
});

describe('a key', () => {
  const pem = (key: { export: (options: { type: 'spki'; format: 'pem' }) => string | Buffer }) =>
    key.export({ type: 'spki', format: 'pem' }).toString();
  const ed25519 = pem(generateKeyPairSync('ed25519').publicKey);

  it('of a host is an Ed25519 key, in whatever line ends it came', () => {
    // Line feeds, carriage returns with line feeds, and a missing last line break are all
    // accepted.
    expect([ed25519, ed25519.replaceAll('\n', '\r\n'), ed25519.trimEnd()].every(isEd25519HostPublicKey)).toBe(true);
    const x25519 = pem(generateKeyPairSync('x25519').publicKey);
    // An X25519 key has the same PEM header, so the header can't tell the two apart. The others
    // add a second line break at the end, overwrite the padding, start with a space, or join the
    // header to the data.
    const others = [x25519, `${ed25519}\n`, ed25519.replace('=', 'A'), ` ${ed25519}`, ed25519.replace('\n', '')];
    expect(others.some(isEd25519HostPublicKey)).toBe(false);
  });

  it('of a recovery is a full RSA key and nothing more', () => {
    // 3072 bits are 384 bytes, which base64url writes as 512 characters without padding.
    const { kty, n, e } = generateKeyPairSync('rsa', { modulusLength: 3072 }).publicKey.export({ format: 'jwk' });
    const key = { kty, n: n!, e };
    expect(decodeServerClaimRecoveryPublicKey(key)).toEqual(key);
    // One fault each: a surplus field; the exponent 65537 with a leading zero byte, where the
    // usual form is AQAB; a modulus whose first six bits are zero and which is thus shorter than
    // 3072 bits; and padding, which base64url leaves out here.
    for (const other of [
      { ...key, alg: 'RSA-OAEP' },
      { ...key, e: 'AAEAAQ' },
      { ...key, n: `A${key.n.slice(1)}` },
      { ...key, n: `${key.n}=` },
    ]) {
      expect(() => decodeServerClaimRecoveryPublicKey(other)).toThrow('Invalid server claim recovery record.');
    }
  });

  it('opens a claim only in the form that was agreed', () => {
    // Fixed bytes make the expected text the same in every run: 32 bytes give 43 characters and
    // 384 give 512.
    const bytes = (length: number) => Buffer.alloc(length, 7).toString('base64url');
    const escrow = {
      version: 'claim-redemption-recovery-v1',
      operationId: uuid,
      contextId: uuid,
      claimHash: bytes(32),
      claimId: 'c',
      userId: 'u',
      sessionId: 's',
      publicKeyFingerprint: 'ab'.repeat(32),
      recoveryExpiresAt: 1,
      encryptedSessionToken: bytes(384),
    };
    expect(decodeServerClaimEscrow(escrow)).toEqual(escrow);
    // 43 characters hold 258 bits for a hash of 256, so the last one has two bits to spare. Here
    // it is "c" with both at zero; "d" sets one of them, and a lenient reader would still get the
    // same 32 bytes.
    const spare = `${escrow.claimHash.slice(0, -1)}d`;
    for (const other of [
      { claimHash: spare },
      { publicKeyFingerprint: 'AB'.repeat(32) },
      { recoveryExpiresAt: 0 },
      { token: 't' },
    ]) {
      expect(() => decodeServerClaimEscrow({ ...escrow, ...other })).toThrow('Invalid server claim recovery record.');
    }
    const claim = { claim: 'code', expiresAt: 1, claimId: 'c', correlationVersion: 'claim-session-host-v1' };
    // The session token is left out of the result without an error, while the escrow above refuses
    // a surplus `token`.
    expect(decodeCorrelatedServerClaim({ ...claim, sessionToken: SECRET })).toEqual(claim);
    expect(() => decodeCorrelatedServerClaim({ ...claim, correlationVersion: 'v2' })).toThrow(
      'Unsupported server claim correlation.',
    );
    const status = { claimId: 'c', expiresAt: 1, status: 'registered', hostId: 'h', devicePublicKey: ed25519 };
    expect(decodeServerClaimStatus(status)).toEqual(status);
    // A bad key has a message of its own, apart from the one for an unknown status below.
    expect(() => decodeServerClaimStatus({ ...status, devicePublicKey: 'x' })).toThrow('Invalid registered host public key.');
    expect(() => decodeServerClaimStatus({ ...status, status: 'lost' })).toThrow('Invalid server claim status.');
  });
});
