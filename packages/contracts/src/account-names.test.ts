/*
 * Holds the rules for names, e-mail addresses, invitation links and other addresses to tables of
 * accepted and refused input. Most refused rows differ from a valid one in a single point, so a
 * failing row shows which rule has changed.
 */
import { describe, expect, it } from 'vitest';
import { generatedServerName, normalizeEmailAddress, validateProfileName } from './account-names.ts';
import { decodeExternalLinkTarget, isPluginUrl, parsePluginUrl, safeBrowserUrl } from './external-links.ts';
import { isDevelopmentHost, isValidRemoteApiUrl, parseInviteUrl } from './invitation-links.ts';
import { legacyOf } from './legacy-names.ts';

// The joiners in the emoji and the Hindi word stand between characters they can join, while the
// one after "Ada" has nothing behind it. Twenty letters with seven accents each are 20 visible
// characters, but NFC merges only the first accent into the letter, which leaves 7 × 20 = 140 code
// units. That is why the length in code units has a limit too. U+3164 counts as a letter in
// Unicode, so only the explicit list catches it.
it.each([
  ['Ada Lovelace', null],
  ['👩‍💻 Ada', null],
  ['नमस्ते क्‍ष', null],
  ['   ', 'required'],
  ['Al', 'too-short'],
  ['a'.repeat(21), 'too-long'],
  ['e\u0301\u0302\u0303\u0304\u0305\u0306\u0307'.repeat(20), 'too-long'],
  ['Ada\u202Eadm', 'unsafe'],
  ['Ada\u200D', 'unsafe'],
  ['Ada\u200BB', 'unsafe'],
  ['\u3164\u3164\u3164', 'unsafe'],
])('judges the name %j', (name, error) => expect(validateProfileName(name).error).toBe(error));

// The part before the @ may have 64 characters, so 65 are refused. A host needs a dot, and none of
// its labels may start with a hyphen.
it.each([
  [' Ada.Lovelace+x@Example.COM ', 'ada.lovelace+x@example.com'],
  ['a@b@example.com', null],
  ['@example.com', null],
  [`${'a'.repeat(65)}@example.com`, null],
  ['ada@example', null],
  ['ada@-example.com', null],
  ['ada..l@example.com', null],
])('reads the address %j', (address, normal) => expect(normalizeEmailAddress(address)).toBe(normal));

// A blank name falls through to the e-mail address. Of the 40 letters 23 stay: with the nine
// characters of "'s server" they make 32, and letters are dropped one by one until the whole fits.
it.each([
  [{ name: 'Ada Lovelace' }, "Ada's server"],
  [{ name: ' ', email: 'grace@example.com' }, "grace's server"],
  [{ name: 'A'.repeat(40) }, `${'A'.repeat(23)}'s server`],
  [null, 'My server'],
])('names a server after %j', (user, name) => expect(generatedServerName(user, (first) => `${first}'s server`)).toBe(name));

describe('an invitation', () => {
  const options = { allowLocalDevelopmentApiUrl: true };
  const query = 'api=http%3A%2F%2Flocalhost%3A4100%2F&server=s1&fingerprint=f&invite=t';
  it.each([`tevu://join?${query}`, `tevu://join/?${query}`])('reads %s', (link) =>
    expect(parseInviteUrl(link, options)).toEqual({
      apiUrl: 'http://localhost:4100/',
      serverId: 's1',
      fingerprint: 'f',
      token: 't',
    }),
  );
  // In order: an unknown field, a repeated field, a port, a path, a fragment, another scheme, and
  // no fields at all.
  it.each([
    `tevu://join?${query}&more=1`,
    `tevu://join?${query}&invite=u`,
    `tevu://join:1?${query}`,
    `tevu://join/x?${query}`,
    `tevu://join?${query}#x`,
    `https://join?${query}`,
    'tevu://join',
  ])('refuses %s', (link) => expect(() => parseInviteUrl(link, options)).toThrow('The tevu invitation link is invalid.'));
  // Text that is not a link gets a message of its own, apart from that of a malformed invitation.
  it('tells a text that is no link', () =>
    expect(() => parseInviteUrl('hello', options)).toThrow('Enter a valid tevu invitation link.'));
});

// Localhost needs both the option and an explicit port. A self-hosted address must match as a
// whole origin, so a longer host that merely begins with it fails. A tunnel address passes without
// options, but not with a port or a user name.
it.each([
  ['http://localhost:4100/', { allowLocalDevelopmentApiUrl: true }, true],
  ['http://localhost/', { allowLocalDevelopmentApiUrl: true }, false],
  ['http://localhost:4100/', {}, false],
  ['https://accounts.example/', { selfHostedApiOrigin: 'https://accounts.example' }, true],
  ['https://accounts.example.evil.example/', { selfHostedApiOrigin: 'https://accounts.example' }, false],
  ['https://three-plain-words.trycloudflare.com/', {}, true],
  ['https://three-plain-words.trycloudflare.com:8443/', {}, false],
  ['https://user@three-plain-words.trycloudflare.com/', {}, false],
  ['https://example.com/', {}, false],
])('judges the address %s of a server', (address, options, valid) => expect(isValidRemoteApiUrl(address, options)).toBe(valid));

// The private range that starts at 172.16 ends with 172.31. A leading zero is refused, since some
// parsers read 010 as octal 8, and a host name that only begins with a private address is not
// near.
it.each([
  ['172.16.0.1', true],
  ['172.32.0.1', false],
  ['192.168.1.1', true],
  ['010.0.0.1', false],
  ['256.1.1.1', false],
  ['10.0.0.1.evil.example', false],
])('knows whether %s is near', (host, near) => expect(isDevelopmentHost(host)).toBe(near));

it('reads links and the programs that open them', () => {
  expect(parsePluginUrl('tevu://plugins/github')).toBe('github');
  for (const link of ['tevu://plugins/', 'tevu://plugins/a/b', 'tevu://plugins/a?x=1', 'tevu://plugins/..']) {
    expect(isPluginUrl(link)).toBe(false);
  }
  // An older name of the kind is still read, and comes out as the present one.
  expect(decodeExternalLinkTarget({ kind: legacyOf('tevu') })).toEqual({ kind: 'tevu' });
  expect(decodeExternalLinkTarget({ kind: 'app', path: 'firefox\nrm' })).toBeNull();
  expect(['mailto:a@b.example', 'file:///etc/passwd', 'javascript:alert(1)'].map(safeBrowserUrl)).toEqual([
    'mailto:a@b.example',
    null,
    null,
  ]);
});
