import { createTextValue } from '@tevu/ui/text.tsx';
import { createRoot, createSignal } from 'solid-js';
import { expect, test } from 'vitest';
import type { PendingSend } from '../../../composer/outgoing/pending-send.ts';
import type { ActionMarker } from '../../model/action-marker.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { createStored } from '../../model/stored-record.ts';
import { countableTimelineMessage, NOTHING_NEW, tallyNewMessages } from './new-messages.ts';
import { dayMarkerLabel, pauseMarkerLabel } from './time-marks.ts';
import { createTimelineRows } from './timeline-rows.ts';

/** In minutes after noon of a day. */
const at = (minute: number): string => new Date(2026, 2, 14, 12, minute).toISOString();
const DAY = 24 * 60;

let made = 0;
const row = (more: Partial<AgentMessage> = {}, minute = made): AgentMessage => {
  made += 1;
  return { id: `m${made}`, author: 'agent', kind: 'text', body: 'Words', createdAt: at(minute), ...more };
};
const mark = (marker: object, minute = made, more: Partial<AgentMessage> = {}): AgentMessage =>
  row({ kind: 'action-marker', actionMarker: { timestamp: at(minute), ...marker } as ActionMarker, ...more }, minute);
const exchange = (minute = made, body = ''): AgentMessage =>
  mark({ kind: 'agent-message', messageId: `x${made}`, direction: 'outgoing' }, minute, { body });
const run = (runId: string, status: string, minute = made): AgentMessage =>
  mark({ kind: 'routine-run', routineId: 'r', routineName: 'Report', runId, status }, minute);
/** A message of the turn in which a run works. */
const inRun = (runId: string, more: Partial<AgentMessage> = {}): readonly AgentMessage[] => {
  const turnId = `turn of ${runId}`;
  const routine = { routineId: 'r', runId, name: 'Report', scheduledFor: at(0) };
  return [row({ turnId, routine }), row({ turnId, ...more })];
};

const timeline = (messages: readonly AgentMessage[], firstUnreadId?: string) =>
  createRoot((dispose) => {
    const [all, setAll] = createSignal(messages.map((message) => createStored(message)));
    const [sends, setSends] = createSignal<readonly PendingSend[]>([]);
    const rows = createTimelineRows({ messages: all, isDrawn: () => true, firstUnreadId: () => firstUnreadId, sends });
    return { ...rows, ids: () => rows.rows().map(({ id }) => id), setAll, setSends, dispose };
  });

test('marks that tell of the same thing are one row, up to the first unread one, another day, or anything else', () => {
  const [one, two, three, four, five] = [exchange(1), exchange(2), exchange(3), exchange(4), exchange(5)];
  const unread = timeline([one, two, three, four, five], three.id);
  expect(unread.ids()).toEqual([one.id, three.id]);
  expect([two, five].map(({ id }) => unread.keyOf(id))).toEqual([one.id, three.id]);

  const words = row({}, 7);
  const nextDay = exchange(8 + DAY);
  expect(timeline([exchange(6), words, exchange(8), nextDay]).ids()).toHaveLength(4);

  // It leaves the group while its text is open, and stays the same row when others join it.
  const spoken = timeline([exchange(1, 'Hello'), exchange(2, 'Hello'), exchange(3)]);
  const [group] = spoken.rows();
  spoken.setAll((all) => [...all, createStored(exchange(4))]);
  expect(spoken.rows()).toEqual([group]);
  expect(group?.actionMarker).toMatchObject({ kind: 'agent-message-group', messages: { length: 4 } });
  const [first] = group?.actionMarker?.kind === 'agent-message-group' ? group.actionMarker.messages : [];
  spoken.toggleText(first!.marker.messageId);
  expect(spoken.rows().map(({ actionMarker }) => actionMarker?.kind)).toEqual(['agent-message', 'agent-message-group']);
});

test('the runs of a routine fold into one row, with what the agent said in each', () => {
  const quiet = { itemType: 'routine_quiet_answer' };
  const [a, b, c] = [run('a', 'succeeded', 12), run('b', 'succeeded', 22), run('c', 'failed', 32)];
  const messages = [run('a', 'running', 10), ...inRun('a', quiet), a, run('b', 'running', 20), ...inRun('b', quiet), b];
  const folded = timeline([...messages, ...inRun('c', { body: 'It failed' }), c]);
  const shown = () => folded.rows().map(({ actionMarker, body }) => actionMarker?.kind ?? body);
  expect(shown()).toEqual(['routine-run-group', 'routine-run', 'It failed']);
  const [group, failed] = folded.rows();
  expect(group!.id).toBe(a.id);
  folded.toggleMarker(failed!);
  folded.toggleMarker(group!);
  expect(shown()).toEqual(['routine-run-group', 'routine-run', 'Words', 'routine-run', 'Words', 'routine-run']);

  // A turn in which a person takes part belongs to the chat.
  const turnId = 'turn of d';
  const shared = timeline([...inRun('d'), row({ turnId, author: 'you' }), run('d', 'succeeded')]);
  expect(shared.rows().at(-1)?.actionMarker).not.toHaveProperty('expanded');
});

const send = (clientMessageId: string, more: Partial<PendingSend> = {}): PendingSend => ({
  clientMessageId,
  target: { serverId: 'local', kind: 'agent', id: 'a' },
  draft: { text: clientMessageId, attachments: [], replyToMessageId: null },
  createdAt: at(0),
  state: 'sending',
  delivery: 'unattempted',
  messageId: null,
  error: null,
  retrySafe: true,
  isForQueue: false,
  ...more,
});

test('a message on its way keeps its place and its row, whatever comes first and whatever the clock of its host says', () => {
  const old = row({ id: 'old' }, 10);
  const chat = timeline([old]);
  chat.setSends([send('one'), send('two')]);
  expect(chat.ids()).toEqual(['old', 'pending:one', 'pending:two']);
  const [, one] = chat.rows();
  // An answer comes, then the history with the first message, long before its receipt.
  const answer = createStored(row({ id: 'answer' }, 11));
  chat.setAll((all) => [...all, answer]);
  expect(chat.ids()).toEqual(['old', 'pending:one', 'pending:two', 'answer']);
  const stored = createStored(row({ id: 'stored', author: 'you', desktopSendId: 'one' }, -500));
  chat.setAll((all) => [stored, ...all]);
  expect(chat.ids()).toEqual(['old', 'stored', 'pending:two', 'answer']);
  expect(chat.rows()[1]).toBe(one);
  chat.setSends([send('two', { messageId: 'other' })]);
  expect(chat.ids()).toEqual(['old', 'stored', 'pending:two', 'answer']);
  chat.setSends([]);
  expect(chat.ids()).toEqual(['old', 'stored', 'answer']);
});

test('days and long silences are named once', () => {
  const { t, format } = createTextValue(() => 'en');
  const options = { t, format, now: Date.parse(at(5)) };
  const day = (before: string | undefined, after: string) => dayMarkerLabel(before, after, options);
  expect(day(undefined, at(0))).toMatch(/^Today 12:00/);
  expect(day(at(-DAY * 3), at(-DAY))).toMatch(/^Yesterday/);
  expect(day(at(0), at(4))).toBeNull();
  expect(day(at(0), 'some day')).toBeNull();
  expect(day('some day', at(0))).toMatch(/^Today/);
  expect(pauseMarkerLabel(at(0), at(20), options)).toBeNull();
  expect(pauseMarkerLabel(at(0), at(45), options)).toMatch(/12:45/);
});

test('only what a reader would call a message counts as new, and only while he is elsewhere', () => {
  const rows = (...more: AgentMessage[]) => more.map((one) => ({ id: one.id, countable: countableTimelineMessage(one) }));
  const own = row({ author: 'you' });
  let tally = tallyNewMessages(NOTHING_NEW, rows(own), true);
  const others = [
    row(),
    row(),
    row({ kind: 'plan' }),
    row({ body: '' }),
    row({ body: '', reactions: [] }),
    row({ author: 'you' }),
  ];
  tally = tallyNewMessages(tally, rows(own, ...others), false);
  expect(tally).toEqual({ count: 2, anchorId: others.at(-1)!.id });
  expect(tallyNewMessages(tally, rows(own, ...others, row()), false).count).toBe(3);
  expect(tallyNewMessages(tally, rows(own, ...others, row()), true).count).toBe(0);
});
