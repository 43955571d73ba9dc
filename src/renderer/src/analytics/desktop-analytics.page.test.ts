import type { AppInfo } from '@tevu/contracts/app-records';
import { afterEach, expect, test, vi } from 'vitest';
import { desktopAnalytics } from './desktop-analytics.ts';
import { sanitizeDesktopAnalyticsEvent } from './sanitize-event.ts';
import { tracked } from './tracked.ts';

afterEach(() => vi.restoreAllMocks());

test.each<[string, string, object, object]>([
  [
    'free text',
    'agent_action',
    { action: 'create', name: 'Zoe', failure_code: 'Zoe failed' },
    { action: 'create', failure_code: 'unknown' },
  ],
  ['an action of another event', 'memory_action', { action: 'duplicate', result: 'failed' }, { result: 'failed' }],
  ['a model of one’s own', 'agent_action', { provider: 'codex', model: 'zoes-model' }, { provider: 'codex', model: 'custom' }],
  ['a program of one’s own', 'agent_action', { provider: 'acp', model: 'gpt-5' }, { provider: 'acp', model: 'custom' }],
  ['lists', 'message_send', { attachment_kinds: ['image', 'zip', 'image', 'secret'] }, { attachment_kinds: ['image', 'zip'] }],
  [
    'changed fields',
    'agent_action',
    { changed_fields: ['avatarSeed', 'avatarHue', '__proto__'] },
    { changed_fields: ['avatar'] },
  ],
  ['numbers out of range', 'search_action', { result_count: -1, scope: 'global' }, { scope: 'global' }],
  ['versions', 'app_updated', { from_version: '-1', to_version: '1.2.3-beta+5' }, { to_version: '1.2.3-beta+5' }],
  [
    'a failure',
    'failure_shown',
    { operation: 'turn', cause_code: 'Zoe failed', severity: 'error' },
    { operation: 'turn', severity: 'error' },
  ],
  ['an unknown event', 'constructor', { action: 'create' }, {}],
])('of %s only what is known leaves', (_name, event, properties, told) => {
  expect(sanitizeDesktopAnalyticsEvent(event, { ...properties })).toEqual(told);
});

test('nothing is sent before the person agrees, nor after they change their mind', async () => {
  const sent = vi.spyOn(window, 'fetch').mockResolvedValue(new Response());
  const info = { name: 'Tevu', version: '1', platform: 'linux', variant: 'dev' } as AppInfo;
  expect(desktopAnalytics.configure(info)).toBe(false);
  expect(desktopAnalytics.configure({ ...info, analyticsCaptureUrl: 'http://localhost:1' })).toBe(true);
  desktopAnalytics.track('account_sign_out', { result: 'succeeded' });
  desktopAnalytics.setTrackingEnabled(true);
  desktopAnalytics.setUser({ id: 'zoe' });
  const work = desktopAnalytics.scope();
  desktopAnalytics.setUser(null);
  work.track('account_sign_out', { result: 'succeeded' });
  desktopAnalytics.setTrackingEnabled(false);
  desktopAnalytics.track('account_sign_out', { result: 'failed' });
  await vi.waitFor(() => expect(sent).toHaveBeenCalledOnce());
  expect(JSON.parse(String(sent.mock.calls[0]![1]!.body)).events).toMatchObject([
    { event: 'account_sign_out', properties: { result: 'succeeded' }, person: 'zoe' },
  ]);
});

test('how work ended is told in the name of who began it, and a failure goes on to the caller', async () => {
  const sent = vi.spyOn(window, 'fetch').mockResolvedValue(new Response());
  desktopAnalytics.configure({ name: 'Tevu', analyticsCaptureUrl: 'http://localhost:1' } as AppInfo);
  desktopAnalytics.setTrackingEnabled(true);
  desktopAnalytics.setUser({ id: 'zoe' });
  const search = { event: 'search_action', properties: { scope: 'agent' }, failureCode: 'search_failed' };
  const found = Promise.withResolvers<{ total: number }>();
  const first = tracked(found.promise, { ...search, ofAnswer: ({ total }) => ({ result_count: total }) });
  desktopAnalytics.setUser(null);
  found.resolve({ total: 3 });
  await first;
  await expect(tracked(Promise.reject(new Error('gone')), search)).rejects.toThrow('gone');
  const events = () => sent.mock.calls.flatMap(([, request]) => JSON.parse(String(request!.body)).events);
  await vi.waitFor(() => expect(events()).toHaveLength(2));
  expect(events()).toMatchObject([
    { properties: { scope: 'agent', result: 'succeeded', result_count: 3 }, person: 'zoe' },
    { properties: { scope: 'agent', result: 'failed', failure_code: 'search_failed' }, person: null },
  ]);
  desktopAnalytics.setTrackingEnabled(false);
});
