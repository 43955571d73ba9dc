/**
 * Credentials that a text shows by its form alone. Every pattern reads a text in linear time: none may begin inside a
 * run of characters that it repeats.
 */
import { REDACTED, REDACTED_EMAIL } from './marks.ts';
import { CREDENTIAL_WORDS } from './secret-names.ts';

interface TextRule {
  readonly pattern: RegExp;
  readonly replacement: string | ((...match: unknown[]) => string);
}

// A quote may itself be escaped, any number of times, when the text holds JSON inside JSON.
const QUOTE = String.raw`\\*["'\x60]`;
const SIGN = String.raw`\s*(?:=>|:=|[:=])\s*`;
/** To the closing quote, or to the end of the line when there is none. */
const QUOTED = String.raw`(?<open>${QUOTE})(?:.*?(?<!\\)\k<open>|.*)`;
// "token: string" is source code, and "token: null" says that there is none.
const NO_SECRET = String.raw`(?!(?:string|number|boolean|any|unknown|null|undefined|none|true|false)\b)`;
const BARE_WORD = String.raw`${NO_SECRET}[^\s"'\x60,;&{}[\]()<>=\\][^\s"'\x60,;&}\])]*`;
const BARE_LINE = String.raw`(?:[^\r\n"'\x60\\]|["'\x60](?=[^\s,}\])]))+`;

/** Keeps the name and the sign. A value under a quoted name stays a text, so that JSON stays JSON. */
const redactAssignedValue = (...match: unknown[]): string => {
  const { name, close, sign, open } = match.at(-1) as Readonly<Record<string, string | undefined>>;
  const quote = open ?? close ?? '';
  return `${name}${sign}${quote}${REDACTED}${quote}`;
};
const assigned = (name: string, value: string): TextRule => ({
  pattern: new RegExp(`(?<name>${name})(?<sign>${SIGN})(?:${QUOTED}|${value})`, 'gi'),
  replacement: redactAssignedValue,
});

const COOKIE_HEADER = String.raw`(?<![\w-])(?:set-)?cookie`;
const SECRET_HEADER = String.raw`(?<![\w-])(?:(?:proxy-)?authorization|x-[\w-]{0,40}?(?:key|token|secret|auth|signature))`;
const CREDENTIAL_NAME = `(?:${CREDENTIAL_WORDS})(?:_?\\d{1,3})?`;

const PRIVATE_KEY = '[A-Z0-9 ]{0,40}PRIVATE KEY(?: BLOCK)?-----';

const KNOWN_CREDENTIALS = [
  /sk-[\w-]{16,}/,
  /[sr]k_(?:live|test)_\w{16,}/,
  /gh[opsur]_\w{20,}/,
  /github_pat_\w{20,}/,
  /glpat-[\w-]{16,}/,
  /xox[a-z]-[\w-]{10,}/,
  /xapp-[\w-]{10,}/,
  /A[KS]IA[A-Z0-9]{16}/,
  /AIza[\w-]{30,}/,
  /ya29\.[\w-]{20,}/,
  /(?:hf|npm|gsk|r8)_[A-Za-z0-9]{20,}/,
  /xai-\w{20,}/,
  /pypi-[\w-]{20,}/,
  /\d{8,10}:[\w-]{35}/,
];

const RULES: readonly TextRule[] = [
  { pattern: new RegExp(`-----BEGIN ${PRIVATE_KEY}[^]*?(?:-----END ${PRIVATE_KEY}|$)`, 'g'), replacement: REDACTED },
  assigned(String.raw`${COOKIE_HEADER}|\[redacted-label\]`, BARE_LINE),
  assigned(SECRET_HEADER, BARE_LINE),
  {
    // A plain word after "bearer" is prose, unless it is too long for one.
    pattern: /(?:\b(?:[Bb]earer|BEARER)|\[redacted-label\])\s+(?![A-Z]?[a-z]{1,18}(?![\w.~+/=-]))[\w.~+/-]{8,}=*/g,
    replacement: REDACTED,
  },
  assigned(CREDENTIAL_NAME, BARE_WORD),
  assigned(`(?:${COOKIE_HEADER}|${SECRET_HEADER}|${CREDENTIAL_NAME})(?<close>${QUOTE})`, BARE_WORD),
  {
    pattern: new RegExp(`((?<![\\w-])--[\\w-]{0,40}?(?:${CREDENTIAL_WORDS})\\s+)(?!-)${BARE_WORD}`, 'gi'),
    replacement: `$1${REDACTED}`,
  },
  {
    pattern: /([?&#][\w.-]{0,40}?(?:key|sig|signature|code|auth|ticket|jwt|assertion)=)[^&#\s"'`<>\\[\]]+/gi,
    replacement: `$1${REDACTED}`,
  },
  { pattern: /(:\/\/[^\s/:@?#]{0,256}:)[^\s/@]{1,1024}(?=@)/g, replacement: `$1${REDACTED}` },
  {
    pattern: new RegExp(`(?<![A-Za-z0-9])(?:${KNOWN_CREDENTIALS.map(({ source }) => source).join('|')})`, 'g'),
    replacement: REDACTED,
  },
  { pattern: /(?<![\w-])eyJ[\w-]{8,}\.[\w-]{8,}(?:\.[\w-]*)*/g, replacement: REDACTED },
];

const EMAIL_RULE: TextRule = {
  pattern: /(?<![\p{L}\p{N}._%+-])[\p{L}\p{N}._%+-]{1,64}@(?:[\p{L}\p{N}-]{1,63}\.){1,8}\p{L}{2,63}/gu,
  replacement: REDACTED_EMAIL,
};

const apply = (text: string, { pattern, replacement }: TextRule): string => text.replace(pattern, replacement as string);

export const redactCredentials = (text: string): string => RULES.reduce(apply, text);
export const redactEmails = (text: string): string => (text.includes('@') ? apply(text, EMAIL_RULE) : text);
