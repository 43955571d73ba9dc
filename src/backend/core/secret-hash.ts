import { createHash, timingSafeEqual } from 'node:crypto';

/** What is kept of a secret that only has to be recognised, such as a viewer grant. */
export const secretHash = (secret: string): string => createHash('sha256').update(secret, 'utf8').digest('base64url');

export const safeHashEqual = (one: string, other: string): boolean => {
  const [left, right] = [Buffer.from(one), Buffer.from(other)];
  return left.length === right.length && timingSafeEqual(left, right);
};
