/** Names of people and servers, and e-mail addresses, by one rule for host, member and pages. */
import { INPUT_LIMITS } from './input-limits.ts';

/** Control, private and line-breaking characters, and letters that look like nothing. */
const UNSAFE = /[\p{Cc}\p{Co}\p{Cs}\p{Zl}\p{Zp}\u115F\u1160\u2800\u3164\uFFA0]/u;
const FORMAT = /\p{Cf}/u;
/** They build composed letters and emoji, so each must stand between two characters that it can join. */
const JOINERS = ['\u200C', '\u200D'];
const JOINABLE = /[\p{L}\p{M}\p{N}\p{Extended_Pictographic}\p{Emoji_Modifier}]/u;

export const hasUnsafeAccountNameCharacters = (value: string): boolean => {
  const characters = [...value];
  const joinsAt = (place: number): boolean => JOINABLE.test(characters[place] ?? '');
  return characters.some(
    (character, place) =>
      UNSAFE.test(character) ||
      (FORMAT.test(character) && !(JOINERS.includes(character) && joinsAt(place - 1) && joinsAt(place + 1))),
  );
};

export const normalizeAccountName = (value: string): string => value.normalize('NFC').replace(/\s+/gu, ' ').trim();

const graphemes = new Intl.Segmenter('en', { granularity: 'grapheme' });
/** What a person counts: an emoji of several code points is one. */
export const countVisibleCharacters = (value: string): number => [...graphemes.segment(value)].length;

export interface ProfileNameCheck {
  name: string;
  error: 'unsafe' | 'required' | 'too-short' | 'too-long' | null;
}
export const validateProfileName = (value: string): ProfileNameCheck => {
  const name = normalizeAccountName(value);
  const length = countVisibleCharacters(name);
  const error = (): ProfileNameCheck['error'] => {
    if (hasUnsafeAccountNameCharacters(value)) return 'unsafe';
    if (length === 0) return 'required';
    if (length < INPUT_LIMITS.profileNameMin) return 'too-short';
    return length > INPUT_LIMITS.profileName || name.length > INPUT_LIMITS.accountName ? 'too-long' : null;
  };
  return { name, error: error() };
};

const LOCAL_PART = /^[a-z0-9!#$%&'*+/=?^_`{|}~-]+(?:\.[a-z0-9!#$%&'*+/=?^_`{|}~-]+)*$/;
const HOST_NAME = /^(?:[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z](?:[a-z0-9-]{0,61}[a-z0-9])?$/;

/** The address in lower case without blanks around it, or null when it is none. */
export const normalizeEmailAddress = (value: string): string | null => {
  const address = value.trim().toLowerCase();
  const [local = '', domain = '', ...more] = address.split('@');
  const isValid =
    address.length <= INPUT_LIMITS.email &&
    more.length === 0 &&
    local.length <= 64 &&
    LOCAL_PART.test(local) &&
    domain.length <= INPUT_LIMITS.hostname &&
    HOST_NAME.test(domain);
  return isValid ? address : null;
};

/** The trimmed name when a server may have it. */
export const parseServerName = (value: string): string | null => {
  const name = value.trim();
  return name.length >= INPUT_LIMITS.serverNameMin &&
    name.length <= INPUT_LIMITS.serverName &&
    !hasUnsafeAccountNameCharacters(name)
    ? name
    : null;
};

export const FALLBACK_SERVER_NAME = 'My server';

/** A server's first name, made of its owner's; `format` writes "Ada's server" in the person's language. */
export const generatedServerName = (
  user: { name?: string | null; email?: string | null } | null,
  format: (firstName: string) => string,
): string => {
  const source = user?.name?.trim() || user?.email?.split('@')[0] || '';
  const letters = [...(source.trim().split(/\s+/u)[0] ?? '')];
  if (letters.length === 0) return FALLBACK_SERVER_NAME;
  let name = format(letters.join(''));
  while (name.length > INPUT_LIMITS.serverName && letters.length > 1) {
    letters.pop();
    name = format(letters.join(''));
  }
  return parseServerName(name) ?? FALLBACK_SERVER_NAME;
};
