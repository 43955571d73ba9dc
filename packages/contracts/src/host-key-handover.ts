/** The key that proves a host's identity, and the statement with which a host moves to a new one. */
import { strictBase64, strictBase64Url } from './base64.ts';
import {
  type Decoder,
  fieldDecoder,
  identifier,
  type Predicate,
  position,
  type Rule,
  record,
  type TypeOf,
  text,
  when,
  where,
} from './decoder-kit.ts';
import { isBoundedString } from './ipc-bounded-values.ts';

export const HOST_PUBLIC_KEY_LIMIT = 512;
const PEM = /^-----BEGIN PUBLIC KEY-----\r?\n([A-Za-z0-9+/]{59}=)\r?\n-----END PUBLIC KEY-----(?:\r?\n)?$/;
/** The head of every Ed25519 SubjectPublicKeyInfo; 32 bytes of key follow. */
const ED25519_HEAD = '\x30\x2a\x30\x05\x06\x03\x2b\x65\x70\x03\x21\x00';

/** Taken as it was sent, line ends included: a pinned key is compared as text. */
export const isEd25519HostPublicKey: Predicate<string> = (value): value is string => {
  if (!isBoundedString(value, HOST_PUBLIC_KEY_LIMIT)) return false;
  const key = strictBase64(PEM.exec(value)?.[1] ?? '');
  return key?.length === 44 && key.startsWith(ED25519_HEAD);
};
export const hostPublicKey: Rule<string> = when(isEd25519HostPublicKey);

const signature = where(text(86), (value) => strictBase64Url(value)?.length === 64);
const handover = record({
  hostId: identifier,
  issuedAt: position,
  previousPublicKey: text(HOST_PUBLIC_KEY_LIMIT),
  publicKey: text(HOST_PUBLIC_KEY_LIMIT),
  previousSignature: signature,
  signature,
});
export interface HostKeyHandover extends TypeOf<typeof handover> {}
export const hostKeyHandover: Rule<HostKeyHandover> = handover;
export const decodeHostKeyHandover: Decoder<HostKeyHandover> = fieldDecoder<HostKeyHandover>(
  handover,
  'Invalid host key handover.',
);

/** The one text that the old and the new key sign, and that a member checks. */
export const hostKeyHandoverStatement = ({
  hostId,
  issuedAt,
  previousPublicKey,
  publicKey,
}: Omit<HostKeyHandover, 'previousSignature' | 'signature'>): string =>
  JSON.stringify(['tevu-host-key-handover-v1', hostId, issuedAt, previousPublicKey, publicKey]);
