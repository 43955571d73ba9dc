/*
 * Pins down which hosts, endpoints, route changes, snapshots and admissions the Claude proxy
 * guards accept. The cases start from a few valid values and spread them with one or two fields
 * changed, so a refusal points at the rule that was broken. The same endpoints run through the
 * checks of endpoints, changes and snapshots, which ties the rules for names and passwords
 * together. Nothing is mutated, so the tests do not depend on their order.
 */
import { describe, expect, it } from 'vitest';
import {
  isClaudeProxyAdmission,
  isClaudeProxyEndpoint,
  isClaudeProxyHost,
  isClaudeProxySnapshot,
  isCreateClaudeProxyAccountInput,
  isSetClaudeProxyInput,
} from './claude-proxy.ts';

/**
 * The longest label that DNS allows. The table takes it as it is and refuses it with one more
 * letter, at 64.
 */
const label = 'a'.repeat(63);
// A host stands alone: a scheme, a port or a trailing dot is refused. IPv6 is taken with or
// without brackets, but not with one bracket missing. Names made only of digits and dots must be
// full IPv4 addresses, so "1.2.3", "12", a part of 256 and a leading zero all fail.
it.each([
  ['localhost', true],
  [`${label}.example`, true],
  ['::1', true],
  ['[2001:db8::1]', true],
  ['10.0.0.1', true],
  [`${label}a.example`, false],
  ['-a.example', false],
  ['a-.example', false],
  ['a..example', false],
  ['a.example.', false],
  ['a.example:8080', false],
  ['http://a.example', false],
  ['[::1', false],
  ['::g', false],
  ['256.1.1.1', false],
  ['01.2.3.4', false],
  ['1.2.3', false],
  ['12', false],
  ['', false],
])('the host %s is taken: %s', (host, taken) => expect(isClaudeProxyHost(host)).toBe(taken));

/**
 * Without a user name, which matters below: a password to replace is then refused.
 */
const http = { type: 'http', host: 'proxy.example', port: 8080, username: '' };
const named = { ...http, username: 'ann' };
const socks = { ...named, type: 'socks5' };
const replace = { action: 'replace', value: 'secret' };

// Ports end at 65,535, so 0 and 65,536 lie just outside. A colon is refused because it separates
// the name from the password in HTTP basic authentication. "ä" takes two bytes in UTF-8, so 128 of
// them make 256 bytes: too many for SOCKS5, which holds the length in one byte, but not for an
// http proxy. A count of characters would miss this.
it.each([
  [{ ...http, password: 'a' }, false],
  [{ ...http, port: 0 }, false],
  [{ ...http, port: 65_536 }, false],
  [{ ...http, username: 'a:b' }, false],
  [{ ...http, username: 'a\n' }, false],
  [{ ...named, username: 'ä'.repeat(128) }, true],
  [{ ...socks, username: 'ä'.repeat(128) }, false],
])('an endpoint is checked %#', (endpoint, taken) => expect(isClaudeProxyEndpoint(endpoint)).toBe(taken));

describe('a change of a route', () => {
  const set = (mode: string, endpoint: unknown, password: unknown) => ({
    accountId: 'default',
    expectedRevision: 3,
    mode,
    endpoint,
    password,
  });
  // A direct route has no endpoint and must clear the password; keeping it is refused. A required
  // route needs an endpoint, and a new password needs a user name and a value that is not empty.
  // SOCKS5 with a user name cannot go without a password, and 256 bytes is one more than it can
  // carry.
  it.each([
    ['direct', null, { action: 'clear' }, true],
    ['direct', http, { action: 'clear' }, false],
    ['direct', null, { action: 'keep' }, false],
    ['required', null, { action: 'clear' }, false],
    ['required', named, { action: 'keep' }, true],
    ['required', named, { action: 'keep', value: 'a' }, false],
    ['required', named, replace, true],
    ['required', http, replace, false],
    ['required', named, { action: 'replace', value: '' }, false],
    ['required', socks, { action: 'clear' }, false],
    ['required', { ...socks, username: '' }, { action: 'clear' }, true],
    ['required', socks, { action: 'replace', value: 'a'.repeat(256) }, false],
  ])('%s %j %j is taken: %s', (mode, endpoint, password, taken) => {
    expect(isSetClaudeProxyInput(set(mode, endpoint, password))).toBe(taken);
  });
  it('makes an account only with a password of its own, or none', () => {
    // A new account has no earlier password, so "keep" is refused. It also may not bring an
    // `accountId`, which a change of an existing route does carry.
    const create = { endpoint: named, password: replace, attemptId: 'one' };
    expect(isCreateClaudeProxyAccountInput(create)).toBe(true);
    expect(isCreateClaudeProxyAccountInput({ ...create, password: { action: 'keep' } })).toBe(false);
    expect(isCreateClaudeProxyAccountInput({ ...create, endpoint: http })).toBe(false);
    expect(isCreateClaudeProxyAccountInput({ ...create, accountId: 'default' })).toBe(false);
  });
});

describe('a snapshot of the routes', () => {
  const ready = {
    accountId: 'default',
    revision: 1,
    mode: 'required',
    status: 'ready',
    endpoint: http,
    hasPassword: false,
    latencyMs: 12,
    admissionId: 'a-1',
  };
  // Still has the latency of 12 from `ready`. A blocked route without an endpoint must therefore
  // set it to null as well, which the second and third rows show.
  const blocked = { ...ready, status: 'blocked', admissionId: null };
  const direct = { ...ready, mode: 'direct', status: 'direct', endpoint: null, latencyMs: null, admissionId: null };
  // The reason for a refusal belongs to the SOCKS5 protocol, so the same two fields pass with
  // `socks` and fail with the http endpoint.
  const refused = { failure: 'proxy-connect-failed', socksRefusal: 'ruleset' };
  // Twelve distinct accounts, one above the limit; the table drops the first to get the eleven
  // that pass. Index 3 gives "a" and sixteen digits ending in 3. The ids have to differ, since two
  // routes of one account are refused whatever their number.
  const accounts = Array.from({ length: 12 }, (_, index) => ({ ...direct, accountId: `a${String(index).padStart(16, '0')}` }));
  // An admission goes with the status: a ready route must have one and a blocked route must not. A
  // summary is taken in an incomplete snapshot without routes and refused beside one.
  it.each([
    ['all kinds', { complete: true, routes: [ready, { ...direct, accountId: accounts[0]?.accountId }] }, true],
    ['a blocked route without an endpoint', { complete: true, routes: [{ ...blocked, endpoint: null, latencyMs: null }] }, true],
    ['the same with a latency', { complete: true, routes: [{ ...blocked, endpoint: null }] }, false],
    ['a refusal by a SOCKS5 proxy', { complete: true, routes: [{ ...blocked, endpoint: socks, ...refused }] }, true],
    ['the same by an http proxy', { complete: true, routes: [{ ...blocked, ...refused }] }, false],
    ['a failure of a ready route', { complete: true, routes: [{ ...ready, failure: 'timeout' }] }, false],
    ['no admission for a ready route', { complete: true, routes: [{ ...ready, admissionId: null }] }, false],
    ['an admission for a blocked one', { complete: true, routes: [{ ...ready, status: 'blocked' }] }, false],
    ['a direct route that is ready', { complete: true, routes: [{ ...direct, status: 'ready', admissionId: 'a' }] }, false],
    ['two routes of one account', { complete: true, routes: [direct, direct] }, false],
    ['eleven routes', { complete: true, routes: accounts.slice(1) }, true],
    ['twelve routes', { complete: true, routes: accounts }, false],
    ['a summary for a member', { complete: false, routes: [], summary: 'proxied' }, true],
    ['a summary beside a route', { complete: false, routes: [direct], summary: 'proxied' }, false],
    ['an unknown key', { complete: true, routes: [], password: 'a' }, false],
  ])('with %s is taken: %#', (_name, snapshot, taken) => expect(isClaudeProxySnapshot(snapshot)).toBe(taken));
});

// Revision 0 is valid and -1 is not, so a check for a truthy revision would be wrong. An extra key
// is refused too.
it('admits a send with exactly its three marks', () => {
  const admission = { accountId: 'default', revision: 0, admissionId: 'a-1' };
  expect(isClaudeProxyAdmission(admission)).toBe(true);
  expect(isClaudeProxyAdmission({ ...admission, more: 1 })).toBe(false);
  expect(isClaudeProxyAdmission({ ...admission, revision: -1 })).toBe(false);
});
