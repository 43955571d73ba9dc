/**
 * A server claim is a one-time code that binds a server to an account. Redeeming it opens a session, whose token the
 * account service also keeps for the redeeming computer, encrypted to a key that this one made: a crash loses nothing.
 */
import { strictBase64Url } from './base64.ts';
import {
  anyText,
  type Decoder,
  decodeRecord,
  decoder,
  filled,
  literal,
  matching,
  position,
  type Rule,
  record,
  strictRecord,
  type TypeOf,
  text,
  uuid,
  variants,
  where,
} from './decoder-kit.ts';
import { hostPublicKey } from './host-key-handover.ts';

export const SERVER_CLAIM_RECOVERY_VERSION = 'claim-redemption-recovery-v1';
export const SERVER_CLAIM_RECOVERY_RSA_BITS = 3072;
export const SERVER_CLAIM_CORRELATION_VERSION = 'claim-session-host-v1';
const REQUEST_BYTES = 4096;
const KEY_BYTES = SERVER_CLAIM_RECOVERY_RSA_BITS / 8;

/** Bytes of a fixed length, written in the one canonical way. */
const bytesOf = (length: number): Rule<string> =>
  where(text(Math.ceil((length * 4) / 3)), (value) => strictBase64Url(value)?.length === length);

/** Whatever is wrong with a recovery record, a caller learns only that it is none. */
const recovery = <T>(rule: Rule<T>): Decoder<T> => decoder(rule, 'Invalid server claim recovery record.');
const identity = { version: literal(SERVER_CLAIM_RECOVERY_VERSION), operationId: uuid, contextId: uuid };

const publicKey = strictRecord({
  kty: literal('RSA'),
  /** A full-length modulus begins with a set bit. */
  n: where(bytesOf(KEY_BYTES), (value) => (strictBase64Url(value)?.charCodeAt(0) ?? 0) >= 128),
  e: literal('AQAB'),
});
export interface ServerClaimRecoveryPublicKey extends TypeOf<typeof publicKey> {}
export const decodeServerClaimRecoveryPublicKey: Decoder<ServerClaimRecoveryPublicKey> =
  recovery<ServerClaimRecoveryPublicKey>(publicKey);

const redeemRecord = strictRecord({
  ...identity,
  claim: filled(1024),
  recoveryPublicKey: publicKey as Rule<ServerClaimRecoveryPublicKey>,
});
export interface ServerClaimRedeemRequest extends TypeOf<typeof redeemRecord> {}
export const decodeServerClaimRedeemRequest: Decoder<ServerClaimRedeemRequest> = recovery(
  where<ServerClaimRedeemRequest>(
    redeemRecord,
    (request) => new TextEncoder().encode(JSON.stringify(request)).length <= REQUEST_BYTES,
  ),
);

const escrow = strictRecord({
  ...identity,
  claimHash: bytesOf(32),
  claimId: filled(256),
  userId: filled(256),
  sessionId: filled(256),
  publicKeyFingerprint: matching(/^[0-9a-f]{64}$/),
  /** In milliseconds. */
  recoveryExpiresAt: position,
  encryptedSessionToken: bytesOf(KEY_BYTES),
});
export interface ServerClaimEscrow extends TypeOf<typeof escrow> {}
export const decodeServerClaimEscrow: Decoder<ServerClaimEscrow> = recovery<ServerClaimEscrow>(escrow);

const claimId = filled(256);
const claim = record({
  claim: anyText,
  /** In milliseconds. */
  expiresAt: position,
  claimId,
  correlationVersion: literal(SERVER_CLAIM_CORRELATION_VERSION),
});
/** Exactly what a page may see of a new claim. */
export interface CorrelatedServerClaim extends TypeOf<typeof claim> {}
export const decodeCorrelatedServerClaim: Decoder<CorrelatedServerClaim> = (value) => {
  const { correlationVersion } = decodeRecord(value, 'server claim');
  if (correlationVersion !== SERVER_CLAIM_CORRELATION_VERSION) throw new Error('Unsupported server claim correlation.');
  return decoder<CorrelatedServerClaim>(claim, 'Invalid server claim.')(value);
};

const statusHead = { claimId, expiresAt: position };
const status = variants('status', {
  pending: statusHead,
  consumed: statusHead,
  expired: statusHead,
  revoked: statusHead,
  registered: { ...statusHead, hostId: filled(256), devicePublicKey: hostPublicKey },
});
export type ServerClaimStatus = TypeOf<typeof status>;
export const decodeServerClaimStatus: Decoder<ServerClaimStatus> = (value) => {
  const { status: word, devicePublicKey } = decodeRecord(value, 'server claim status');
  if (word === 'registered' && !hostPublicKey.is(devicePublicKey)) throw new Error('Invalid registered host public key.');
  return decoder(status, 'Invalid server claim status.')(value);
};
