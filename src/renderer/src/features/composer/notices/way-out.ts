/** What a person can do about a failure in a chat, read from the failure's own English words. */
import { classifyUserError } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';

export type WayOut = 'connect-provider' | 'other-model' | 'retry';

const SIGN_IN =
  /\bsign(?:ed)?[ -](?:in|out)\b|\b(?:did not|not) accept(?:ed)? the (?:saved )?(?:\w+ )?API key\b|\bkey has expired\b/i;
const OF_THE_MODEL = [sourceText('error.provider.opencodeFreeLimit'), sourceText('error.provider.opencodeUnreadableContent')];

const firstLine = (text: string): string => text.split('\n', 1)[0]?.trim() ?? '';

export const wayOutOf = (failure: string, canRetry: boolean): WayOut | null => {
  const line = firstLine(failure);
  if (classifyUserError(line) === 'auth' || SIGN_IN.test(line)) return 'connect-provider';
  if (OF_THE_MODEL.includes(line)) return 'other-model';
  return canRetry ? 'retry' : null;
};
