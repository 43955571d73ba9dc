/*
 * Runs the mailbox's queue edits against a temporary mailbox, with a clock that the tests move by
 * hand. Messages enter with say, an edit id stands for one editor window, and nextQueued shows
 * whether a message is free to start. The cases follow a hold from its start through renewal,
 * save, cancel and lapse, then the reordering around a held message.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { EDIT_HOLD_MS } from './records.ts';
import { temporaryMailbox } from './testing/temporary-mailbox.ts';

describe('queue edits', () => {
  // Other timers stay real, so asynchronous work that does not wait on setTimeout can finish
  // without the test moving the clock.
  beforeEach(() => vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] }));
  afterEach(() => vi.useRealTimers());

  test('two windows edit one waiting message: the second is refused, and a repeated save changes nothing', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const id = say('ann', 'Draft');
    const save = (text: string, edit: string) => runCauseEffect(mailbox.updateQueuedMessage('ann', id, text, [], [], edit));

    mailbox.beginQueueEdit('ann', id, 'window-1');
    // The same edit id once more renews the hold and is no conflict.
    mailbox.beginQueueEdit('ann', id, 'window-1');
    expect(() => mailbox.beginQueueEdit('ann', id, 'window-2')).toThrow('This message is being edited on another device.');
    await expect(save('Second', 'window-2')).rejects.toThrow('This message can no longer be edited here.');
    expect(mailbox.nextQueued('ann')).toBeNull();

    await save('First', 'window-1');
    expect(mailbox.nextQueued('ann')?.delivery).toMatchObject({ id, text: 'First' });
    mailbox.beginQueueEdit('ann', id, 'window-2');
    await save('Second', 'window-2');
    // The first window never got its answer and asks again.
    await save('First', 'window-1');
    expect(mailbox.matchesFinishedQueueSave('ann', id, 'window-1', 'First', [], [])).toBe(true);
    expect(mailbox.getDelivery(id)?.delivery.text).toBe('Second');
    // The hash differs from the remembered save, and the delivery no longer names window-1 as its
    // edit, so neither way in is open.
    await expect(save('Third', 'window-1')).rejects.toThrow('This message can no longer be edited here.');
  });

  test('a hold ends when its editor has gone, also over a restart', async () => {
    const lapsed = vi.fn();
    const { mailbox, reopen, say } = await temporaryMailbox({ onEditLapsed: lapsed });
    const id = say('ann', 'Hello');
    mailbox.beginQueueEdit('ann', id, 'laptop');
    // Twice 9:59 minutes pass with a renewal between them: 19:58 in total, but never the full ten
    // minutes since the hold was last seen. Without the renewal the message would be free before
    // the restart.
    vi.advanceTimersByTime(EDIT_HOLD_MS - 1000);
    mailbox.beginQueueEdit('ann', id, 'laptop');
    vi.advanceTimersByTime(EDIT_HOLD_MS - 1000);

    const restarted = await reopen();
    expect(restarted.nextQueued('ann')).toBeNull();
    vi.advanceTimersByTime(EDIT_HOLD_MS);
    expect(lapsed).toHaveBeenCalledWith('ann');
    expect(restarted.nextQueued('ann')?.delivery.id).toBe(id);
  });

  test('a save keeps, adds and removes files, and a cancel gives the editor its files back', async () => {
    const { attach, mailbox, say } = await temporaryMailbox();
    const [kept, dropped, added] = [await attach('kept.txt'), await attach('dropped.txt'), await attach('added.txt')];
    const id = say('ann', 'Two files', { draftIds: [kept.id, dropped.id] });
    mailbox.beginQueueEdit('ann', id, 'edit');
    mailbox.retainQueueEditAttachments('ann', id, 'edit', [added.id]);
    // While the edit retains the file, no other message can take it. Finishing the edit lifts
    // that, which is why the next edit can attach it below.
    expect(() => say('ben', 'Mine', { draftIds: [added.id] })).toThrow('A file belongs to another message');
    mailbox.finishQueueEdit('ann', id, 'edit');

    mailbox.beginQueueEdit('ann', id, 'again');
    await runCauseEffect(mailbox.updateQueuedMessage('ann', id, 'Other files', [kept.id], [added.id], 'again'));
    expect(mailbox.getDelivery(id)?.managedAttachments.map(({ name }) => name)).toEqual(['kept.txt', 'added.txt']);
    expect([kept, dropped, added].map((file) => file.exists())).toEqual([true, false, true]);
  });

  test('a new order keeps held messages in their places and refuses an old view of the queue', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const [a = '', b = '', c = '', d = ''] = ['a', 'b', 'c', 'd'].map((text) => say('ann', text));
    mailbox.beginQueueEdit('ann', b, 'edit');
    // The caller leaves out b, which is held; it stays second while d, c and a fill the places
    // around it.
    await runCauseEffect(mailbox.reorderQueued('ann', [d, c, a]));
    expect(mailbox.queuedDeliveryIds('ann')).toEqual([d, b, c, a]);
    const late = say('ann', 'late');
    expect(mailbox.queuedDeliveryIds('ann').at(-1)).toBe(late);
    // Four messages are free by now, with the late one, but the list names three.
    await expect(runCauseEffect(mailbox.reorderQueued('ann', [a, c, d]))).rejects.toThrow('The queue changed meanwhile.');
  });
});
