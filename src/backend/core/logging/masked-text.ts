import { cutText } from '@tevu/contracts/clip-text';
import { redactOutputText } from '../logger.ts';

/** No secret is longer. Behind a cut the beginning of one may stand, which no search can find. */
export const LONGEST_SECRET = 32_768;

/** The first characters of a text without its secrets. Costs the same however long the text is. */
export const maskedStart = (text: string, limit: number): string => {
  const read = limit + 2 * LONGEST_SECRET;
  if (text.length <= read) return cutText(redactOutputText(text), limit);
  const masked = redactOutputText(text.slice(0, read));
  return cutText(masked, Math.min(limit, Math.max(0, masked.length - LONGEST_SECRET)));
};

/** The same on one line; null when there is nothing to show. */
export const maskedLine = (text: string, limit: number): string | null =>
  maskedStart(text, limit).replace(/\s+/g, ' ').trim() || null;
