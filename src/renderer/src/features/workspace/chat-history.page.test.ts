import { expect, it } from 'vitest';
import type { ChatEntry } from '../conversation/model/chat-target.ts';
import { chatHistoryShortcut, createChatHistory } from './chat-history.ts';

const chat = (id: string): ChatEntry => ({ kind: 'agent', id });

/** A window that opens chats, and goes back and forth among them. */
const openWindow = (...ids: string[]) => {
  const deleted = new Set<string>();
  const history = createChatHistory(({ id }) => !deleted.has(id));
  const go = (offset: -1 | 1): string | undefined => {
    const place = history.nearest(offset);
    const entry = history.entryAt(place);
    if (entry) history.record(entry, place);
    return entry?.id;
  };
  for (const id of ids) history.record(chat(id), null);
  return { history, deleted, back: () => go(-1), forward: () => go(1) };
};

it('goes back and forth through the chats, and forgets the way forward when another chat is opened', () => {
  const { history, back, forward } = openWindow('otto', 'pip');
  expect([back(), back(), forward()]).toEqual(['otto', undefined, 'pip']);
  back();
  history.record(chat('juno'), null);
  expect([history.next(), history.previous()]).toEqual([undefined, chat('otto')]);
});

it('passes by what was deleted, and the open chat behind it', () => {
  const { deleted, back, forward } = openWindow('otto', 'pip', 'otto');
  deleted.add('pip');
  expect([back(), forward()]).toEqual([undefined, undefined]);
});

it('remembers the last fifty chats', () => {
  const { back } = openWindow(...Array.from({ length: 51 }, (_, index) => `chat-${index}`));
  const seen = Array.from({ length: 50 }, back);
  expect(seen.slice(-2)).toEqual(['chat-1', undefined]);
});

it.each([
  [{ key: 'ArrowLeft', altKey: true }, false, 'back'],
  [{ key: 'ArrowLeft', altKey: true, target: document.createElement('textarea') }, false, null],
  [{ key: 'ArrowRight', altKey: true, ctrlKey: true }, false, null],
  [{ key: ']', metaKey: true }, true, 'forward'],
  [{ key: '[', metaKey: true, shiftKey: true }, true, null],
])('reads %o as a way through the chats', (event, mac, direction) => {
  expect(chatHistoryShortcut(event as unknown as KeyboardEvent, mac)).toBe(direction);
});
