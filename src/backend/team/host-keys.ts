/** How a host proves who it is. Host and member use the same functions. */
import { createHash, createPrivateKey, createPublicKey, generateKeyPairSync, randomBytes, sign, verify } from 'node:crypto';

export interface HostKeys {
  /** PEM. */
  readonly publicKey: string;
  readonly privateKey: string;
}

export const createHostKeys = (): HostKeys => {
  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  return {
    publicKey: publicKey.export({ type: 'spki', format: 'pem' }) as string,
    privateKey: privateKey.export({ type: 'pkcs8', format: 'pem' }) as string,
  };
};

/** What members keep of the key. It does not depend on how the PEM text is wrapped. */
export const hostFingerprint = (publicKey: string): string =>
  createHash('sha256')
    .update(createPublicKey(publicKey).export({ type: 'spki', format: 'der' }))
    .digest('base64url');

/** An id of the form of a UUID that always comes out the same for the same text. */
export const idFromText = (text: string): string => {
  const digits = createHash('sha256').update(text, 'utf8').digest('hex').slice(0, 32).split('');
  digits[12] = '8';
  digits[16] = ((Number.parseInt(digits[16]!, 16) & 3) | 8).toString(16);
  const id = digits.join('');
  return [id.slice(0, 8), id.slice(8, 12), id.slice(12, 16), id.slice(16, 20), id.slice(20)].join('-');
};
/** Made once for a new host, which keeps it when its key changes: no check may derive it again. */
export const hostIdForKey = (publicKey: string): string => idFromText(`tevu-host-id:${hostFingerprint(publicKey)}`);

export const signText = (privateKey: string, text: string): string =>
  sign(null, Buffer.from(text), createPrivateKey(privateKey)).toString('base64url');
/** Throws when the key cannot be read. */
export const isSignedBy = (publicKey: string, text: string, signature: string): boolean =>
  verify(null, Buffer.from(text), createPublicKey(publicKey), Buffer.from(signature, 'base64url'));

/** Session tokens, invitations and challenges. */
export const randomToken = (bytes = 32): string => randomBytes(bytes).toString('base64url');
/** What is kept of a token. */
export const hashToken = (token: string): string => createHash('sha256').update(token, 'utf8').digest('hex');
