import { Effect } from 'effect';
import { expect, test } from 'vitest';
import { ListeningClient } from '../../../../tests/support/listening-client.ts';
import { temporaryConversations } from '../../conversations/testing/temporary-conversations.ts';
import { type TaskToolPorts, taskTools } from '../tools/task-tools.ts';
import type { ToolCall } from '../tools/tool-call.ts';
import { agentRecord } from '../turns/testing/scripted-turns.ts';
import { AgentTasks, cutToBytes } from './agent-tasks.ts';
import { AgentThreadStore } from './agent-thread-store.ts';

const startTasks = async () => {
  const box = await temporaryConversations();
  const { database, mailbox, runtime } = box;
  const store = new AgentThreadStore(database);
  const tasks = new AgentTasks({
    store,
    mailbox,
    runtime,
    agent: (id) => agentRecord(id),
    emit: () => {},
    holdReason: () => 'task-limit',
    answered: () => {},
    resultQueued: () => {},
  });
  const request = box.say('ann', 'Do it all');
  mailbox.markStarting([request]);
  mailbox.markRunning(request, 'turn');
  runtime.change({ agentId: 'ann' }, {}, () => {});
  const stopped: string[] = [];
  const end: TaskToolPorts['stop'] = ({ taskId }) => Effect.sync(() => void stopped.push(taskId));
  const threadOf = (agentId: string) => box.agents.list().find(({ id }) => id === agentId)?.threadId ?? null;
  const tools = taskTools({ tasks, store, mailbox, ownThreadId: threadOf, queued: () => {}, stop: end, close: end });
  let calls = 0;
  /** The answer's status, or the words of the refusal. */
  const call = async (tool: keyof typeof tools, input: object, more: Partial<ToolCall> = {}): Promise<string> => {
    calls += 1;
    const scope = { agentId: 'ann', threadId: threadOf('ann'), turnId: 'turn', callId: `call-${calls}`, ...more };
    const handler = tools[tool] as unknown as (call: unknown) => Effect.Effect<{ contentItems: { text: string }[] }>;
    return await Effect.runPromise(
      Effect.suspend(() => handler({ ...scope, input, client: new ListeningClient() })).pipe(
        Effect.map(({ contentItems }) => JSON.parse(contentItems[0]!.text).status as string),
        Effect.catchCause((cause) =>
          Effect.succeed(String(cause).match(/ToolRefused: (.*?)(?:\n| {4}at|\)|$)/)?.[1] ?? String(cause)),
        ),
      ),
    );
  };
  return { ...box, call, store, stopped, tasks };
};

test('an agent starts at most eight threads, once for each call, and leads only its own from its own chat', async () => {
  const { call, mailbox, store, stopped, tasks } = await startTasks();
  const start = { title: 'Look', brief: 'Look around' };
  expect(await call('start_task', start, { callId: 'same' })).toBe('queued');
  expect(await call('start_task', start, { callId: 'same' })).toBe('queued');
  expect(store.openTaskIds('ann')).toHaveLength(1);
  const [own] = store.openTaskIds('ann');
  expect(mailbox.queuedTaskMessages('ann', own!).map(({ text }) => text)).toEqual(['Look around']);
  expect(tasks.snapshot('ann').tasks).toMatchObject([{ state: 'queued', hold: 'task-limit', title: 'Look' }]);

  const ofPerson = tasks.create('ann', '  Mine \nand more', 'user');
  expect(ofPerson.title).toBe('Mine');
  const ofOther = tasks.create('ben', 'Theirs', 'agent');
  for (const taskId of [ofPerson.taskId, ofOther.taskId, 'unknown']) {
    expect(await call('task_followup', { taskId, text: 'more' })).toBe('The agent started no task with this id.');
  }
  const inThread = { threadId: store.task(own!)!.threadId };
  expect(await call('start_task', start, inThread)).toContain('own chat');
  expect(await call('task_stop', { taskId: own }, inThread)).toContain('own chat');

  for (let count = store.openTaskIds('ann').length; count < 8; count += 1) await call('start_task', start);
  expect(await call('start_task', start)).toBe('The agent already has 8 open tasks. Close one first.');
  store.close(store.task(own!)!);
  expect(await call('start_task', start)).toBe('queued');
  expect(await call('task_followup', { taskId: own, text: 'more' })).toContain('closed');
  expect([await call('task_stop', { taskId: own }), stopped]).toEqual(['archived', []]);
});

test('the agent hears once how a turn of its thread ended, and leaves alone what the person stopped', async () => {
  const { call, mailbox, runtime, store, tasks } = await startTasks();
  await call('start_task', { title: 'Look', brief: 'Look around' });
  const task = store.task(store.openTaskIds('ann')[0]!)!;
  const [brief] = mailbox.queuedTaskMessages('ann', task.taskId);
  mailbox.markStarting([brief!.deliveryId]);
  mailbox.markRunning(brief!.deliveryId, 'side turn');
  const place = { agentId: 'ann', threadId: task.threadId, turnId: 'side turn', origin: 'agent' } as const;
  tasks.notePersonStop(task, 'side turn');
  runtime.ensureSnapshot('ann', task.threadId);
  for (let told = 0; told < 2; told += 1) {
    expect(tasks.takes({ type: 'turn-completed', ...place, status: 'interrupted' })).toBe(true);
  }
  await expect.poll(() => mailbox.taskResults('ann', 10)).toMatchObject([{ result: { status: 'interrupted', byUser: true } }]);
  expect(await call('task_followup', { taskId: task.taskId, text: 'go on' })).toContain('Only they can continue it');
  expect(tasks.takes({ type: 'turn-completed', ...place, threadId: 'chat-of-ann', status: 'completed' })).toBe(false);
});

test('an answer is cut between characters', () => {
  expect(cutToBytes('é'.repeat(5), 10)).toBe('é'.repeat(5));
  expect(cutToBytes('é'.repeat(6), 10)).toBe('ééé…');
});
