/*
 * Writes partly damaged preferences to localStorage and checks that a fresh reader of them keeps
 * each part that can still be read. Each read builds the preferences inside a Solid root, which
 * gives their memos an owner, and takes the values out before that root is disposed.
 */
import { createRoot } from 'solid-js';
import { expect, it } from 'vitest';
import { createSidebarPreferences } from './sidebar-preferences.ts';

const read = () =>
  createRoot((dispose) => {
    const { pinnedItems, chatFilter, chatTabs, sectionIsCollapsed } = createSidebarPreferences('local');
    const known = { pins: pinnedItems().map(({ id }) => id), filter: chatFilter(), tabs: chatTabs() };
    const closed = ['one', 'two'].filter(sectionIsCollapsed);
    dispose();
    return { ...known, closed };
  });

it('loses only what it cannot read', () => {
  const pins = [
    { kind: 'agent', id: 'a' },
    { kind: 'agent', id: '' },
    { kind: 'person', id: 'p' },
    { kind: 'agent', id: 'a' },
    { kind: 'channel', id: 'c' },
  ];
  // The blank server key is ignored; under local the empty id, the person and the second a go, so
  // a and c stay.
  localStorage.setItem('tevu:sidebar-pins', JSON.stringify({ ' ': pins, local: pins }));
  localStorage.setItem('tevu:sidebar-collapsed', JSON.stringify({ '': ['two'], local: ['one', ''] }));
  localStorage.setItem('tevu:sidebar-tabs', JSON.stringify({ local: { filter: 'starred', tabs: ['failed', 'starred'] } }));
  expect(read()).toEqual({ pins: ['a', 'c'], filter: null, tabs: ['failed'], closed: ['one'] });
  localStorage.setItem('tevu:sidebar-pins', '{"local":');
  expect(read().pins).toEqual([]);
  localStorage.clear();
});
