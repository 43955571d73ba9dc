import { expect, test } from 'vitest';
import { findDeepLink, parseDeepLink } from './deep-links.ts';
import { LinkDelivery } from './link-delivery.ts';

const INVITE = 'tevu://join?api=https%3A%2F%2Fquiet-river.trycloudflare.com&server=s1&fingerprint=f1&invite=t1';

test.for([
  [INVITE, { kind: 'invite', url: INVITE }],
  ['tevu://plugins/web-search', { kind: 'plugin', slug: 'web-search' }],
  ['tevu://mcp-auth?state=s&code=c', { kind: 'mcp-auth', state: 's', code: 'c' }],
  ['tevu://mcp-auth?state=s', null],
  [`tevu://social-auth?ticket=${'x'.repeat(200)}`, { kind: 'social-auth', ticket: 'x'.repeat(200) }],
  [`tevu://social-auth?ticket=${'x'.repeat(201)}`, null],
  ['https://join?api=x', null],
  ['--user-data-dir', null],
] as const)('%s', ([text, link]) => {
  expect(parseDeepLink(text)).toEqual(link);
});

test('of several links on a command line the last one counts', () => {
  expect(findDeepLink(['--flag', 'tevu://plugins/one', INVITE, 'notes.txt'])).toEqual({ kind: 'invite', url: INVITE });
});

test('a link waits for the page, the newest replaces it, and the page gets it once', () => {
  const heard: unknown[] = [];
  const delivery = new LinkDelivery({ present: () => heard.push('presented'), send: (link) => heard.push(link) > 0 });
  delivery.accept({ kind: 'plugin', slug: 'old' });
  delivery.accept({ kind: 'invite', url: INVITE });
  expect([delivery.takeInvite(), delivery.takeInvite(), heard]).toEqual([INVITE, null, []]);

  delivery.accept({ kind: 'plugin', slug: 'now' });
  expect(heard.splice(0)).toEqual(['presented', { kind: 'plugin', slug: 'now' }]);

  delivery.forgetPage();
  delivery.accept({ kind: 'plugin', slug: 'later' });
  expect(heard).toEqual([]);
  expect([delivery.takeInvite(), heard]).toEqual([null, [{ kind: 'plugin', slug: 'later' }]]);
});

test('the return of a sign-in waits for the service that started it', () => {
  const delivery = new LinkDelivery({ present: () => {}, send: () => true });
  const tickets: string[] = [];
  delivery.accept({ kind: 'social-auth', ticket: 'first' });
  delivery.socialTickets.bind((ticket) => tickets.push(ticket));
  delivery.accept({ kind: 'social-auth', ticket: 'second' });
  expect(tickets).toEqual(['first', 'second']);
});
