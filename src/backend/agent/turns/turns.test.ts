import { describe, expect, test } from 'vitest';
import { eventually } from '../../../../tests/support/eventually.ts';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { registerSecretValue } from '../../core/logger.ts';
import { AppServerError } from '../../providers/clients/contract.ts';
import { MissingProviderSessionError } from '../../providers/clients/provider-failures.ts';
import type { Fault, ScriptedTurn } from './testing/scripted-program.ts';
import { temporaryTurns } from './testing/temporary-turns.ts';

const statusOf = ({ box }: Awaited<ReturnType<typeof temporaryTurns>>, id: string) =>
  box.mailbox.getDelivery(id)?.delivery.status;

test('a message becomes a turn, and its answer stands in the chat', async () => {
  const run = await temporaryTurns();
  const { box, conversations, emitted, errors, turns } = run;
  const id = box.say('ann', 'Hello');
  turns.drain.scheduleDrain('ann');
  await eventually(() =>
    expect(emitted('turn-completed')).toMatchObject([{ agentId: 'ann', status: 'completed', origin: 'user' }]),
  );
  expect(statusOf(run, id)).toBe('completed');
  const chat = conversations.runtime.ensureSnapshot('ann');
  expect(chat).toMatchObject({
    activeTurnId: null,
    messages: [
      { id, author: 'user', text: 'Hello', delivery: { status: 'completed' } },
      { author: 'assistant', text: 'You said: Hello', status: 'completed' },
    ],
  });
  expect(errors).toEqual([]);
});

test('an answer without end is cut', async () => {
  const { box, conversations, emitted, program, turns } = await temporaryTurns();
  const words = 'Some words. '.repeat(100_000);
  program.play = (turn) => {
    turn.say(words.repeat(10));
    turn.end();
  };
  box.say('ann', 'Hello');
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(emitted('turn-completed')).toHaveLength(1));
  const { text } = conversations.runtime.ensureSnapshot('ann').messages.at(-1)!;
  expect([text.length < words.length * 2, text.endsWith('…')]).toEqual([true, true]);
});

describe('a message reaches its program once', () => {
  test.each<[string, string, Fault, string, number]>([
    ['the program refuses the turn', 'turn/start', new AppServerError('model is gone'), 'failed', 0],
    ['the program lost the session', 'turn/start', new MissingProviderSessionError('It is gone.'), 'completed', 1],
    ['the program dies before it has the message', 'turn/start', 'dies', 'completed', 1],
    ['the program dies once it has the message', 'turn/start', 'dies-but-taken', 'failed', 0],
    ['the session cannot start in time', 'thread/start', 'unanswered', 'completed', 1],
    ['the session is refused', 'thread/start', new AppServerError('unknown model'), 'failed', 0],
    ['the answer is lost, and the turn runs', 'turn/start', 'unanswered-but-taken', 'completed', 1],
  ])('when %s', async (_case, method, fault, status, turnsPlayed) => {
    const run = await temporaryTurns();
    const { box, conversations, program, turns } = run;
    program.faults.set(method, fault);
    const id = box.say('ann', 'Hello');
    turns.drain.scheduleDrain('ann');
    await eventually(() => expect(program.requests.some((request) => request.method === method)).toBe(true));
    if (!program.client.running) run.kill();
    await eventually(() => expect(statusOf(run, id)).toBe(status));
    expect(program.turns).toHaveLength(turnsPlayed);
    const [message] = conversations.runtime.ensureSnapshot('ann').messages;
    expect(message).toMatchObject({ id, delivery: { status } });
    // The chat goes on.
    const next = box.say('ann', 'Next');
    turns.drain.scheduleDrain('ann');
    await eventually(() => expect(statusOf(run, next)).toBe('completed'));
  });
});

test('a program that is killed in the middle of its turn leaves its text, the message says so, and the queue goes on', async () => {
  const run = await temporaryTurns();
  const { box, conversations, program, turns } = run;
  program.play = (turn) => turn.say('Half of it');
  const first = box.say('ann', 'A long task');
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(program.turns).toHaveLength(1));
  const second = box.say('ann', 'And then this');
  program.play = (turn) => {
    turn.say('Done');
    turn.end();
  };
  run.kill();
  await eventually(() => expect(statusOf(run, second)).toBe('completed'));
  expect(statusOf(run, first)).toBe('failed');
  expect(program.turns.map(({ deliveryId }) => deliveryId)).toEqual([first, second]);
  expect(conversations.runtime.ensureSnapshot('ann').messages).toMatchObject([
    { id: first, delivery: { status: 'failed', error: 'The agent program ended while it worked on this.' } },
    { text: 'Half of it' },
    { id: second },
    { text: 'Done' },
  ]);
});

test('a message that the person stopped is not said to have failed, even when its program dies', async () => {
  const run = await temporaryTurns();
  const { box, program, turns } = run;
  program.play = () => {};
  const id = box.say('ann', 'A long task');
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(program.turns).toHaveLength(1));
  program.faults.set('turn/interrupt', 'dies');
  await runCauseEffect(turns.controls.stopDelivery(id));
  run.kill();
  await eventually(() => expect(statusOf(run, id)).toBe('interrupted'));
});

test('an answer that the program begins anew after a lost connection stands in the chat once', async () => {
  const run = await temporaryTurns();
  const { box, conversations, program, turns } = run;
  program.play = (turn) => {
    const { threadId, turnId } = turn;
    const write = (itemId: string, delta: string) =>
      program.client.send({ method: 'item/agentMessage/delta', params: { threadId, turnId, itemId, delta } });
    turn.say('First I look.');
    for (const itemId of ['first try', 'second try']) {
      write(itemId, 'The answer ');
      write(itemId, 'is');
      program.client.send({
        method: 'error',
        params: { threadId, turnId, error: { message: 'Reconnecting' }, willRetry: true },
      });
    }
    turn.say('The answer is 42.');
    turn.end();
  };
  const id = box.say('ann', 'What is it?');
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(statusOf(run, id)).toBe('completed'));
  const texts = () => conversations.runtime.ensureSnapshot('ann').messages.map(({ text }) => text);
  expect(texts()).toEqual(['What is it?', 'First I look.', 'The answer is 42.']);
  await run.restart();
  expect(run.conversations.runtime.ensureSnapshot('ann').messages.map(({ text }) => text)).toEqual(texts());
});

test('a turn from which nothing came says so to the person, but not to another agent', async () => {
  const run = await temporaryTurns();
  const { box, program, turns } = run;
  program.play = (turn) => turn.end();
  const asked = box.say('ann', 'Are you there?');
  box.tell('ben', ['ann'], 'For your information', { expectsReply: false });
  const [told = ''] = box.mailbox.queuedDeliveryIds('ann').filter((id) => id !== asked);
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect([statusOf(run, asked), statusOf(run, told)]).toEqual(['failed', 'completed']));
  expect(box.mailbox.getDelivery(asked)?.delivery.error).toBe('No answer came.');

  program.play = ({ threadId, turnId, end }) => {
    const item = { type: 'commandExecution', id: 'step', command: 'ls', status: 'completed' };
    program.client.send({ method: 'item/completed', params: { threadId, turnId, item } });
    end();
  };
  const worked = box.say('ann', 'Look around');
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(statusOf(run, worked)).toBe('completed'));
});

test('what a program did while nobody listened comes into the chat once, in its place and without secrets', async () => {
  registerSecretValue('frotz-2206');
  const run = await temporaryTurns();
  const { box, program, turns } = run;
  program.play = (turn) => turn.say('The key is');
  box.say('ann', 'Which key?');
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(program.turns).toHaveLength(1));
  const [remembered] = [...program.threads.values()].flat();
  // The application ends before it hears the rest.
  const tool = { type: 'commandExecution', id: 'tool', aggregatedOutput: 'frotz-2206' };
  remembered!.items.push(tool, { type: 'agentMessage', id: 'rest', text: 'frotz-2206, as you know.' });
  remembered!.status = 'completed';
  for (let time = 0; time < 2; time += 1) await run.restart();
  const chat = () => run.conversations.runtime.ensureSnapshot('ann').messages;
  await eventually(() => expect(chat()[0]).toMatchObject({ delivery: { status: 'completed' } }));
  expect(chat().map(({ text }) => text)).toEqual(['Which key?', 'The key is', '[redacted], as you know.']);
  const staged = run.box.database.connection.rows('SELECT item_json FROM provider_history_staging');
  expect(JSON.stringify(staged)).not.toContain('frotz');
});

test('a hidden agent begins nothing until it is shown again', async () => {
  const run = await temporaryTurns();
  const { box, program, turns } = run;
  const [hidden, other] = [box.say('ann', 'Wait'), box.say('ben', 'Go')];
  const ann = box.agents.list().find(({ id }) => id === 'ann')!;
  Object.assign(ann, { hiddenAt: '2026-01-01T00:00:00Z' });
  for (const agentId of ['ann', 'ben']) turns.drain.scheduleDrain(agentId);
  await eventually(() => expect(statusOf(run, other)).toBe('completed'));
  expect(program.turns.map(({ deliveryId }) => deliveryId)).toEqual([other]);
  Object.assign(ann, { hiddenAt: undefined });
  turns.drain.scheduleDrain('ann');
  await eventually(() => expect(statusOf(run, hidden)).toBe('completed'));
});

test('20 agents with 100 messages share four turns, and whoever has waited longest comes first', async () => {
  const agentIds = Array.from({ length: 20 }, (_, number) => `agent-${number}`);
  const memoryHold = { turnLimit: () => 4 };
  const run = await temporaryTurns(agentIds, { memoryHold });
  const { box, program, turns } = run;
  const sent = Array.from({ length: 100 }, (_, number) => {
    const [sender = '', recipient = ''] = [agentIds[(number + 1) % 20], agentIds[number % 20]];
    box.tell(sender, [recipient], `${number}`, { expectsReply: false });
    return box.mailbox.queuedDeliveryIds(recipient).at(-1) ?? '';
  });
  const open: ScriptedTurn[] = [];
  let most = 0;
  program.play = (turn) => {
    open.push(turn);
    most = Math.max(most, open.length);
    const isLast = program.turns.length === sent.length;
    // Time enough for a fifth turn, if one could begin.
    if (open.length < 4) return;
    setTimeout(() => {
      for (const ending of open.splice(0, isLast ? open.length : 1)) ending.end();
    }, 5);
  };
  for (const agentId of agentIds.toReversed()) turns.drain.scheduleDrain(agentId);
  await eventually(() => expect(program.turns).toHaveLength(100));
  await eventually(() => expect(sent.map((id) => statusOf(run, id))).toEqual(sent.map(() => 'completed')));
  expect(most).toBe(4);
  const places = program.turns.map(({ deliveryId }) => sent.indexOf(deliveryId));
  for (const [turn, place] of places.entries()) expect(Math.abs(turn - place)).toBeLessThan(8);
});
