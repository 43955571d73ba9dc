import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { interfaceSizeShortcut } from '@tevu/contracts/interface-size-steps';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { beforeEach, describe, expect, test } from 'vitest';
import { runCauseEffect } from '../effect-boundary.ts';
import { addLineTee } from '../logger.ts';
import { temporaryFolder } from '../testing/temporary-folder.ts';
import { createPreferences, type Preferences } from './preferences.ts';

let userDataPath: string;
beforeEach(async () => {
  userDataPath = await temporaryFolder();
});
const open = async (supportsTransparentWindow = true): Promise<Preferences> => {
  const agentIds = () => ['A', 'B'];
  const preferences = createPreferences({ userDataPath, systemLocale: 'de-AT', supportsTransparentWindow, agentIds });
  await runCauseEffect(preferences.load);
  await runCauseEffect(preferences.loadApprovals);
  return preferences;
};
const pathOf = (name: string): string => join(userDataPath, 'preferences', `${name}.json`);
const save = async (name: string, content: unknown): Promise<void> => {
  await mkdir(join(userDataPath, 'preferences'), { recursive: true });
  await writeFile(pathOf(name), JSON.stringify(content));
};
const readings = ({ load: _load, loadApprovals: _approvals, ...stores }: Preferences): unknown[] =>
  Object.values(stores).map((store) => ('get' in store ? store.get() : 'current' in store ? store.current() : store.preference));

test('with every settings file damaged the application starts, says so, and approvals ask', async () => {
  const fresh = await open();
  const names = ['appearance', 'interface-size', 'language', 'agent-defaults', 'agent-memory-limit', 'busy-message-mode'];
  names.push(
    'cache-expiry-compaction',
    'memory-review',
    'notifications',
    'prompt-cache-ttl',
    'question-auto-pick',
    'ready-tools',
  );
  names.push('remote-network-route', 'approval-automation', 'app-behavior');
  expect(names).toHaveLength(readings(fresh).length);
  for (const [index, name] of names.entries()) {
    if (index % 3 === 0) await mkdir(pathOf(name));
    else await writeFile(pathOf(name), index % 3 === 1 ? '{"version":1,' : '[7]');
  }
  const lines: string[] = [];
  const stop = addLineTee((_prefix, line) => lines.push(line));
  const damaged = await open();
  stop();
  expect(readings(damaged)).toEqual(readings(fresh));
  expect(damaged.approvalAutomation.approvalMode('A')).toBe('ask');
  expect(lines.filter((line) => line.includes('its defaults apply'))).toHaveLength(names.length);
});

test('what was chosen is there after a restart', async () => {
  const { agentDefaults, cacheExpiryCompaction, promptCacheTtl, language, interfaceSize } = await open();
  await runCauseEffect(agentDefaults.update((current) => ({ ...current, allowNewChat: true })));
  await runCauseEffect(cacheExpiryCompaction.set(true));
  await runCauseEffect(promptCacheTtl.set('1h'));
  await Promise.all([runCauseEffect(language.set({ language: 'pl' })), runCauseEffect(language.set({ language: 'fr' }))]);
  await runCauseEffect(interfaceSize.set({ percent: 125 }));
  const reopened = await open();
  expect(reopened.agentDefaults.get()).toEqual({ allowAutomation: false, allowNewChat: true, quickAcknowledgement: true });
  expect([reopened.cacheExpiryCompaction.get(), reopened.promptCacheTtl.get()]).toEqual([
    { compactBeforeCacheExpiry: true },
    { ttl: '1h' },
  ]);
  expect([reopened.language.locale, reopened.interfaceSize.zoomFactor]).toEqual(['fr', 1.25]);
});

test.each([
  ['question-auto-pick', { version: 1 }, { enabled: true, minutes: 10 }],
  ['question-auto-pick', { version: 1, enabled: false, minutes: 3 }, { enabled: false, minutes: 10 }],
  [
    'ready-tools',
    { version: 1, read_page: false, unknown: true },
    { read_page: false, csv_table: true, search_files: true, image_convert: true },
  ],
  ['notifications', { version: 1, desktopNotifications: false }, { desktopNotifications: false, messagePreview: true }],
  ['notifications', { version: 1, messagePreview: false }, { desktopNotifications: true, messagePreview: true }],
  ['agent-memory-limit', { version: 1, limit: 65 }, { limit: 256 }],
  ['memory-review', { version: 1, interval: 0 }, { interval: 0 }],
  ['remote-network-route', { version: 2, route: 'private' }, { route: 'auto' }],
])('%s file %j', async (name, file, expected) => {
  await save(name, file);
  const key = name.replace(/-(\w)/g, (_dash, letter: string) => letter.toUpperCase()) as 'readyTools';
  expect((await open())[key].get()).toEqual(expected);
});

test('asking for the notification permission and changing the notifications never undo each other', async () => {
  const { notifications } = await open();
  await Promise.all([
    runCauseEffect(notifications.set({ desktopNotifications: false, messagePreview: false })),
    runCauseEffect(notifications.markPermissionRequested()),
  ]);
  const reopened = (await open()).notifications;
  expect([reopened.get(), reopened.permissionRequested()]).toEqual([
    { desktopNotifications: false, messagePreview: false },
    true,
  ]);
});

describe('approvals', () => {
  const v1 = { version: 1, turbo: false, autoApproveAgentIds: ['A', 'C'] };
  const v2 = { version: 2, turbo: true, defaultAutoApprove: false, autoApproveOverrides: {} };
  const v3 = { version: 3, defaultAutoApprove: true, autoApproveOverrides: { B: false, C: true } };
  test.each([
    ['version 1', v1, { A: 'full', B: 'ask' }],
    ['version 2', v2, { A: 'full', B: 'full' }],
    ['version 3', v3, { A: 'full', B: 'ask' }],
  ])('%s is carried over for the agents that exist', async (_version, file, expected) => {
    await save('approval-automation', file);
    const preference = { defaultApprovalMode: 'ask', approvalModeOverrides: expected };
    expect((await open()).approvalAutomation.current()).toEqual(preference);
    expect(JSON.parse(await readFile(pathOf('approval-automation'), 'utf8'))).toEqual({ version: 4, ...preference });
  });

  test('an unknown version asks, and stays as it is until the next choice', async () => {
    const file = { version: 5, defaultApprovalMode: 'full', approvalModeOverrides: {} };
    await save('approval-automation', file);
    const { approvalAutomation } = await open();
    expect(approvalAutomation.approvalMode('A')).toBe('ask');
    expect(JSON.parse(await readFile(pathOf('approval-automation'), 'utf8'))).toEqual(file);
  });

  test('a choice holds for one agent or for all others, and drops those that are gone', async () => {
    const gone = Object.fromEntries(Array.from({ length: 100 }, (_, index): [string, ApprovalMode] => [`gone-${index}`, 'full']));
    await save('approval-automation', { version: 4, defaultApprovalMode: 'ask', approvalModeOverrides: gone });
    const { approvalAutomation } = await open();
    await runCauseEffect(approvalAutomation.set({ agentId: 'A', approvalMode: 'full' }));
    await runCauseEffect(approvalAutomation.set({ agentId: null, approvalMode: 'auto-edits' }));
    const reopened = (await open()).approvalAutomation;
    expect(reopened.current()).toEqual({ defaultApprovalMode: 'auto-edits', approvalModeOverrides: { A: 'full' } });
    expect(['A', 'B', 'constructor'].map((id) => reopened.approvalMode(id))).toEqual(['full', 'auto-edits', 'auto-edits']);
  });
});

test('the appearance keeps what a change leaves out, and shows glass only where there is some', async () => {
  const { appearance } = await open(false);
  const heard: unknown[] = [];
  appearance.subscribe((preference) => heard.push(preference));
  await runCauseEffect(appearance.set({ transparentWindow: true }));
  await runCauseEffect(appearance.set({ appearance: 'dark' }));
  expect(appearance.preference).toEqual({ appearance: 'dark', transparentWindow: false });
  expect(heard).toEqual([{ appearance: 'system', transparentWindow: false }, appearance.preference]);
  expect((await open(true)).appearance.preference).toEqual({ appearance: 'dark', transparentWindow: true });
});

test('whoever holds on to translate follows the language', async () => {
  const { language } = await open();
  const { translate } = language;
  expect(language.locale).toBe('de');
  const heard: string[] = [];
  language.subscribe(() => heard.push(language.locale));
  await runCauseEffect(language.set({ language: 'en' }));
  expect([translate('common.cancel'), heard]).toEqual(['Cancel', ['en']]);
});

test('a held shortcut moves one step for each press, and stops at the ends', async () => {
  const { interfaceSize } = await open();
  const heard: number[] = [];
  interfaceSize.subscribe(({ percent }) => heard.push(percent));
  await Promise.all(['default', ...Array(7).fill('larger')].map((step) => runCauseEffect(interfaceSize.step(step))));
  expect(heard).toEqual([110, 125, 150, 175, 200]);
  expect(await readdir(join(userDataPath, 'preferences'))).toEqual(['interface-size.json']);
});

test.each([
  [{ key: '=', control: true }, false, 'larger'],
  [{ key: '+', meta: true }, true, 'larger'],
  [{ key: '-', control: true }, false, 'smaller'],
  [{ key: '0', control: true }, false, 'default'],
  [{ key: '=', control: true, meta: true }, true, null],
  [{ key: '=', control: true }, true, null],
  [{ key: '=', control: true, alt: true }, false, null],
  [{ key: '=', control: true, type: 'keyUp' }, false, null],
])('shortcut %j on a Mac: %j', (press, isMac, expected) => {
  expect(interfaceSizeShortcut({ type: 'keyDown', alt: false, meta: false, control: false, ...press }, isMac)).toBe(expected);
});
