import { expect, it } from 'vitest';
import { carryRightPanel, rightPanelOf, type SidePanelState, withMode, withoutPane } from './right-panel.ts';

const state = (panes: string, selected: string | null, maximized = false): SidePanelState => ({
  panes: [...panes],
  selected,
  maximized,
});

it.each([
  ['abc', 'b', 'b', 'ac', 'c'],
  ['abc', 'c', 'c', 'ab', 'b'],
  ['abc', 'a', 'c', 'ab', 'a'],
  ['a', 'a', 'a', '', null],
])('of the tabs %s with %s selected, closing %s leaves %s with %s', (tabs, selected, closed, rest, next) => {
  expect(withoutPane(state(tabs, selected, true), closed)).toEqual(state(rest, next, rest !== ''));
});

it.each([
  ['files', ['browser', 'files'], 'files', true],
  ['browser', ['browser'], 'browser', true],
  // It shows beside the chat by its nature.
  ['browser-split', ['browser'], 'browser', false],
  ['side-panel', ['browser'], null, true],
  ['none', ['browser'], 'browser', false],
])('the mode %s leads to the tabs %j', (mode, panes, selected, maximized) => {
  expect(withMode({ panes: ['browser'], selected: 'browser', maximized: true }, mode)).toEqual({ panes, selected, maximized });
});

it('goes on to the files of the next agent, and opens no settings by itself', () => {
  const [otto, juno, pip] = ['otto', 'juno', 'pip'].map(rightPanelOf) as ReturnType<typeof rightPanelOf>[];
  juno!.setActiveRightPanel('settings');
  carryRightPanel('otto', 'juno');
  expect(juno!.activeRightPanel()).toBe('none');
  otto!.setActiveRightPanel('file-preview');
  carryRightPanel('otto', 'pip');
  expect(pip!.activeRightPanel()).toBe('files');
});
