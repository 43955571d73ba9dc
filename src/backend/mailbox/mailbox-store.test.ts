import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { isAgentQueueSnapshot } from '@tevu/contracts/queue';
import { describe, expect, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { temporaryDatabase } from '../database/testing/temporary-database.ts';
import { TevuDatabase } from '../database/tevu-database.ts';
import { createMailboxStore } from './mailbox-store.ts';
import { silentHooks } from './testing/silent-hooks.ts';
import { filesBeside, temporaryMailbox } from './testing/temporary-mailbox.ts';

/** Lets the sender work for a moment and kills it; answers what it promised. */
const promisesOfKilledSender = async (userDataPath: string, first: number, lines: number): Promise<string[]> => {
  const script = join(import.meta.dirname, 'testing/killed-sender.ts');
  const sender = spawn(process.execPath, [script, userDataPath, `${first}`], { stdio: ['ignore', 'pipe', 'inherit'] });
  const ended = once(sender, 'exit');
  const promises: string[] = [];
  for await (const line of createInterface(sender.stdout)) {
    promises.push(line);
    if (promises.length === lines) sender.kill('SIGKILL');
  }
  await ended;
  return promises;
};

describe('the mailbox', () => {
  test('has everything that was taken, exactly once, after it was killed at any moment', async () => {
    const { userDataPath } = temporaryDatabase();
    const sent = new Set<number>();
    const done = new Set<number>();
    for (const lines of [1, 40, 77, 150]) {
      // Like a window that got no answer: what was not promised is sent again with the same key.
      for (const promise of await promisesOfKilledSender(userDataPath, sent.size, lines)) {
        const [kind, number] = promise.split(' ');
        (kind === 'sent' ? sent : done).add(Number(number));
      }
    }
    const database = new TevuDatabase({ userDataPath });
    const mailbox = createMailboxStore({ database, files: filesBeside(database), hooks: silentHooks });
    await runCauseEffect(mailbox.initialize());
    const stored = database.connection.rows('SELECT text FROM projection_mailbox_messages').map(({ text }) => Number(text));
    const queue = mailbox.listQueue('ann').deliveries;
    const waiting = queue.filter(({ status }) => status === 'queued').map(({ text }) => Number(text));
    database.close();

    expect(sent.size).toBeGreaterThan(150);
    expect(new Set(stored).size).toBe(stored.length);
    expect([...sent].filter((number) => !stored.includes(number))).toEqual([]);
    expect(waiting.filter((number) => done.has(number))).toEqual([]);
    const even = [...sent].filter((number) => number % 2 === 0);
    expect(even.filter((number) => !waiting.includes(number))).toEqual([]);
  });

  test('answers a repeated send with the first receipt, until its key is forgotten', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const first = say('ann', 'Hello', { idempotencyKey: 'user-send:1' });
    expect(say('ann', 'Hello', { idempotencyKey: 'user-send:1' })).toBe(first);
    mailbox.forgetIdempotencyKeys('user-send:', new Date(0).toISOString());
    expect(mailbox.deliveryForKey('user-send:1')?.delivery.id).toBe(first);
    mailbox.forgetIdempotencyKeys('task:', new Date(Date.now() + 1000).toISOString());
    mailbox.forgetIdempotencyKeys('user-send:', new Date(Date.now() + 1000).toISOString());
    expect(mailbox.receiptForKey('user-send:1')).toBeNull();
  });

  test('refuses what it could not read again', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const sender = { kind: 'routine', routineId: 'r', runId: 'r', routineName: 'long '.repeat(20), scheduledFor: '' } as const;
    expect(() => say('ann', 'Hello', { sender })).toThrow('Invalid mailbox record.');
    expect(mailbox.hasUnfinishedDelivery('ann')).toBe(false);
  });

  test('takes back in memory what a larger transaction undoes', async () => {
    const { database, mailbox, say } = await temporaryMailbox();
    const kept = say('ann', 'kept');
    const undone = () =>
      database.transaction(() => {
        say('ann', 'undone');
        mailbox.cancelNow('ann', kept);
        // Calls of the same transaction see what it did so far.
        expect(mailbox.nextQueued('ann')?.delivery.text).toBe('undone');
        throw new Error('The other half failed.');
      });
    expect(undone).toThrow('The other half failed.');
    expect(mailbox.listQueue('ann').deliveries.map(({ text, status }) => [text, status])).toEqual([['kept', 'queued']]);
  });

  test('shows all that is unfinished and the newest ended messages, failures before successes', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const end = (id: string, status: 'completed' | 'failed') => {
      mailbox.markStarting([id]);
      mailbox.settleDeliveries([id], status);
    };
    end(say('ann', 'old failure'), 'failed');
    for (let number = 0; number < 250; number += 1) end(say('ann', `${number}`), 'completed');
    for (let number = 0; number < 3; number += 1) say('ann', `waiting ${number}`);
    say('ann', 'in a task', { taskId: 'task' });
    const texts = mailbox.listQueue('ann').deliveries.map(({ text }) => text);
    expect(texts).toHaveLength(200);
    expect(texts[0]).toBe('old failure');
    expect(texts[1]).toBe('54');
    expect(texts.slice(-4)).toEqual(['249', 'waiting 0', 'waiting 1', 'waiting 2']);
    say('ann', 'long '.repeat(30_000));
    expect(isAgentQueueSnapshot(mailbox.listQueue('ann'))).toBe(true);
  });

  test('takes over the file of an older build once', async () => {
    const database = temporaryDatabase();
    const agentId = 'bot-0b1f5a52-6f0e-4d5c-9b7e-6a4f3f0c9d11';
    const message = (id: string, sender: object, more: object = {}) => ({
      id,
      sender,
      text: `bot says ${id}`,
      attachments: [],
      replyToMessageId: '',
      createdAt: `2025-01-01T00:00:0${id}.000Z`,
      ...more,
    });
    const delivery = (id: string, messageId: string, status: string) => ({
      id,
      messageId,
      recipientBotId: agentId,
      status,
      turnId: null,
      error: null,
      createdAt: '2025-01-01T00:00:00.000Z',
    });
    writeFileSync(
      join(database.userDataPath, 'mailbox.json'),
      JSON.stringify({
        version: 2,
        messages: [message('1', { kind: 'bot', botId: 'ben' }), message('2', { kind: 'user' }, { desktopSendId: 'no' })],
        deliveries: [delivery('d1', '1', 'queued'), delivery('d2', '2', 'queued'), delivery('d3', '2', 'paused')],
        drafts: [],
        pausedBotIds: [],
        idempotency: { 'user-send:2': '2' },
        reactions: [],
      }),
    );
    const open = async () => {
      const mailbox = createMailboxStore({ database, files: filesBeside(database), hooks: silentHooks });
      await runCauseEffect(mailbox.initialize());
      return mailbox;
    };
    const mailbox = await open();
    const id = agentId.replace('bot-', 'agent-');
    expect(mailbox.listQueue(id).deliveries).toMatchObject([
      { id: 'd1', text: 'bot says 1', sender: { kind: 'agent', agentId: 'ben' }, replyToMessageId: null, position: 1 },
      { id: 'd2', text: 'bot says 2', sender: { kind: 'user' }, position: 2 },
    ]);
    expect(mailbox.receiptForKey('user-send:2')?.messageId).toBe('2');
    mailbox.cancelNow(id, 'd1');
    expect((await open()).queuedDeliveryIds(id)).toEqual(['d2']);
  });
});
