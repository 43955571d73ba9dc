/** What a person pastes to join a server over SSH. The server prints it, or shows it beside its members. */
import { strictBase64Url } from './base64.ts';
import { integer, REFUSED, record, type TypeOf, text } from './decoder-kit.ts';

const PREFIX = 'tevu-direct-v1:';
const name = text(128, 1);
const payload = record({
  server: name,
  /** Of the key with which the server must prove itself. */
  fingerprint: name,
  invite: name,
  /** On the server's own computer. */
  port: integer(1, 65_535),
});
export interface DirectServerCode extends TypeOf<typeof payload> {}

const toBase64Url = (value: string): string => {
  const bytes = Array.from(new TextEncoder().encode(value), (byte) => String.fromCharCode(byte)).join('');
  return btoa(bytes).replaceAll('+', '-').replaceAll('/', '_').replaceAll('=', '');
};
const textOf = (bytes: string): string =>
  new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(bytes, (letter) => letter.charCodeAt(0)));

export const formatDirectServerCode = (code: DirectServerCode): string => PREFIX + toBase64Url(JSON.stringify(code));

/** Null for every text that is no code: the person learns no more than that. */
export const parseDirectServerCode = (given: string): DirectServerCode | null => {
  const code = given.trim();
  const bytes = code.startsWith(PREFIX) ? strictBase64Url(code.slice(PREFIX.length)) : null;
  if (!bytes) return null;
  try {
    const read = payload.read(JSON.parse(textOf(bytes)));
    return read === REFUSED ? null : read;
  } catch {
    return null;
  }
};
