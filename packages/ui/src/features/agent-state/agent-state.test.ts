import { createFormat } from '@tevu/i18n/format';
import { translateFor } from '@tevu/i18n/translate-for';
import { expect, it, vi } from 'vitest';
import { localizedWaitDetail, type SidebarAgentState, sidebarAgentStateLabel, sidebarMessageTime } from './agent-state.ts';

const english = { t: translateFor('en'), format: createFormat('en') };
const noon = new Date(2026, 2, 18, 12, 0);
const seconds = (date: Date): number => date.getTime() / 1000;

it.each<[SidebarAgentState, string]>([
  [{ kind: 'waiting', reason: 'question', detail: 'Which one?' }, 'Has a question: Which one?'],
  [{ kind: 'waiting', reason: 'takeover' }, 'Needs you in the browser'],
  [{ kind: 'limited', resetsAt: null }, 'Usage limit reached'],
  [{ kind: 'limited', resetsAt: seconds(new Date(2026, 2, 18, 15, 5)) }, 'Works again 3:05 PM'],
  [{ kind: 'limited', resetsAt: seconds(new Date(2026, 2, 20, 15, 5)) }, 'Works again Fri 3:05 PM'],
  [{ kind: 'routine', phase: 'failed', count: 2 }, '2 routines failed'],
])('says %o as "%s"', (state, words) => {
  vi.setSystemTime(noon);
  expect(sidebarAgentStateLabel(state, english).replace(/\s/g, ' ')).toBe(words);
  vi.useRealTimers();
});

it('shows the hour of today, and the date of an earlier day', () => {
  const time = (date: Date) => sidebarMessageTime(date.toISOString(), english.format, noon).replace(/\s/g, ' ');
  expect([time(new Date(2026, 2, 18, 9, 4)), time(new Date(2026, 2, 17, 23, 59))]).toEqual(['9:04 AM', 'Mar 17']);
});

it('translates what a host asks, and leaves an agent its words', () => {
  const sentences = new Map([
    ['Start the queue?', 'Starten?'],
    ['Folder', 'Ordner'],
  ]);
  const detail = 'Start the queue?\nFolder: my: things\nWhy: because\n: nothing';
  expect(localizedWaitDetail(detail, (text) => sentences.get(text) ?? text)).toBe(
    'Starten?\nOrdner: my: things\nWhy: because\n: nothing',
  );
});
