/*
 * Checks which registered server is found and when it may be opened, how the install command
 * quotes a server name, and how recovery data becomes a link state. The claim tests spread small
 * changes over one matching server, so a refusal can be traced to the changed field. The last two
 * tests share nothing with them and build their own input.
 */
import { describe, expect, it } from 'vitest';
import { linkFromRecovery, linkState } from './link-state.ts';
import { canOpenRegisteredClaimServer, formatServerInstallCommand, resolveRegisteredClaimServer } from './server-flow.ts';
import type { ServerSummary } from './servers.ts';

/**
 * The base64 holds a single = at its end, so replacing AAA= with AAQ= in the table below alters
 * the tail of the key and nothing else.
 */
const devicePublicKey = `-----BEGIN PUBLIC KEY-----\nMCowBQYDK2VwAyEA${'A'.repeat(43)}=\n-----END PUBLIC KEY-----\n`;
const registration = { hostId: 'host', devicePublicKey };
/**
 * Cast through unknown because it holds just some fields of a summary. Marks left out, such as
 * hostRestart, read as undefined and do not block opening.
 */
const server = {
  id: 'host',
  kind: 'remote',
  state: 'online',
  pinnedDevicePublicKey: devicePublicKey,
  compatibility: { negotiatedProtocol: 4 },
  issue: null,
} as unknown as ServerSummary;

describe('a server that was registered', () => {
  // One object of changes per list entry. The row with two empty objects yields two entries with
  // the same id, which is refused even though both carry the right key.
  it.each<[string, Partial<ServerSummary>[], boolean]>([
    ['with its id and key', [{}], true],
    ['with another key', [{ pinnedDevicePublicKey: devicePublicKey.replace('AAA=', 'AAQ=') }], false],
    ['without a pinned key', [{ pinnedDevicePublicKey: undefined }], false],
    ['on this computer', [{ kind: 'local' }], false],
    ['twice', [{}, {}], false],
  ])('%s', (_name, servers, isFound) => {
    const list = servers.map((changes) => ({ ...server, ...changes }) as ServerSummary);
    expect(resolveRegisteredClaimServer(registration, list) !== null).toBe(isFound);
  });
  it.each<[string, Partial<ServerSummary>]>([
    ['offline', { state: 'offline' }],
    ['restarting', { hostRestart: { state: 'restarting', version: null } }],
    ['asleep', { hostedSleep: 'sleeping' }],
    ['without a common protocol', { compatibility: null }],
  ])('cannot be opened %s', (_name, changes) => {
    // The unchanged server must open first, otherwise the refusal below could have another cause.
    expect(canOpenRegisteredClaimServer(server, registration)).toBe(true);
    expect(canOpenRegisteredClaimServer({ ...server, ...changes }, registration)).toBe(false);
  });
});

it('a name cannot end the command that installs a server', () => {
  const command = (name: string) => formatServerInstallCommand('https://download.example.org', { name });
  // The name is trimmed, and its quote becomes '\'' so that the shell reads one argument; the
  // semicolon stays inside the quotes.
  expect(command(" Zoe's box; rm ")).toMatch(/ --name 'Zoe'\\''s box; rm'$/);
  // Five characters are too few and 33 too many; the line break is refused whatever the length.
  for (const name of ['short', 'x'.repeat(33), 'a\nreboot now'])
    expect(() => command(name)).toThrow('Invalid public server name.');
});

it.each([
  ['suspended', { phase: 'failed' }],
  ['cooldown', { phase: 'cooldown', nextInSec: 0 }],
  ['waiting', { phase: 'reconnecting', attempt: 5, of: 5, nextInSec: 0 }],
  ['connecting', { phase: 'reconnecting', attempt: 5, nextInSec: null }],
])('a connection that is %s', (phase, expected) => {
  // Out of range on purpose: attempt 9 of 5 must come out as 5, and -3 seconds as 0.
  const recovery = {
    subject: 'Office',
    remainingSeconds: -3,
    attempt: 9,
    limit: 5,
    since: 1,
    reason: 'network',
    reference: null,
  };
  const state = linkFromRecovery({ ...recovery, reason: 'network', phase });
  expect(state).toMatchObject(expected);
  // toMatchObject ignores fields it is not given, so the whole state is also held against its own
  // rule.
  expect(linkState.is(state)).toBe(true);
});
