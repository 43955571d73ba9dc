import type { AgentEvent } from '@tevu/contracts/agent-events';
import { expect, onTestFinished, test } from 'vitest';
import { HOSTILE_COMMANDS } from '../../../../tests/support/hostile-commands.ts';
import { ListeningClient } from '../../../../tests/support/listening-client.ts';
import { message, temporaryConversations } from '../../conversations/testing/temporary-conversations.ts';
import { registerSecretValue } from '../../core/logger.ts';
import { commandText } from '../turn-steps/command-text.ts';
import { AttentionRegistry } from './attention-registry.ts';

const startAttention = async () => {
  const { runtime } = await temporaryConversations();
  const events: AgentEvent[] = [];
  const attention = new AttentionRegistry({
    conversations: runtime,
    routines: { markNeedsAttention: () => {}, markRunningForTurn: () => {} },
    approvalMode: () => 'ask',
    workspaceSandboxed: () => false,
    pathWithinReach: () => true,
    commandText,
    personalThread: () => true,
    questionAutoPick: () => ({ enabled: false, minutes: 10 }),
    sendAnswer: () => {},
    emit: (event) => events.push(event),
    emitError: () => {},
    emitRuntimeSnapshot: () => {},
  });
  onTestFinished(() => attention.dispose());
  runtime.change({ agentId: 'ann' }, {}, ({ messages }) => void messages.push(message('hello')));
  runtime.threads.bindThread('thread', 'ann', runtime.ensureSnapshot('ann').threadId!);
  const client = new ListeningClient();
  let lastId = 0;
  const surface = (method: string, more: object) => {
    const before = events.length;
    lastId += 1;
    attention.surface(client, { id: lastId, method, params: { threadId: 'thread', turnId: `turn ${lastId}`, ...more } });
    return events.slice(before).find((event) => event.type === 'approval')?.approval ?? null;
  };
  const lines = () => runtime.ensureSnapshot('ann').messages.filter(({ author }) => author === 'system');
  return { client, surface, lines };
};

const COMMAND = 'item/commandExecution/requestApproval';
/** As Codex names a command: with the shell that runs it. */
const wrapped = (script: string): string => `/bin/bash -lc '${script.replaceAll("'", `'"'"'`)}'`;

test.each(HOSTILE_COMMANDS.map((script) => [JSON.stringify(script).slice(0, 60), script]))(
  'the person reads %s whole',
  async (_, script) => {
    const { surface } = await startAttention();
    expect(surface(COMMAND, { command: wrapped(script) })?.command).toBe(script);
  },
);

test('only secrets that are known are masked in what a person decides on', async () => {
  registerSecretValue('correct-horse-battery');
  const { surface } = await startAttention();
  const looksSecret = 'API_KEY="$(touch planted; echo k)"';
  const reason = `With correct-horse-battery and ${looksSecret}`;
  expect(surface(COMMAND, { command: 'login correct-horse-battery', cwd: '/a', reason })).toMatchObject({
    command: 'login [redacted]',
    reason: `With [redacted] and ${looksSecret}`,
  });
});

test('what cannot be shown whole is refused, and the chat says so once', async () => {
  const { client, surface, lines } = await startAttention();
  for (const length of [300_000, 400_000]) expect(surface(COMMAND, { command: `: ${'x'.repeat(length)}` })).toBeNull();
  expect(client.answers.map(({ result }) => result)).toEqual([{ decision: 'decline' }, { decision: 'decline' }]);
  expect(lines()).toMatchObject([{ itemType: 'request-refused', text: expect.stringContaining('cannot be shown in full') }]);
});
