import { expect, test } from 'vitest';
import { face } from '../../backend/agent/roster/testing/temporary-agents.ts';
import { localCaller } from '../../backend/core/caller.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { freshApplication } from '../testing/fresh-application.ts';

test('a message that a page sends again, because it heard no answer, is there once', async () => {
  const { agents, agentService, mailbox } = (await freshApplication()).services;
  const ann = await runCauseEffect(agents.workspaces.create({ name: 'Ann', ...face }));
  const send = (clientMessageId: string, text: string) =>
    runCauseEffect(agentService.sendMessage({ agentId: ann.id, clientMessageId, text }, { caller: localCaller }));
  const first = await send('first', 'Hello');
  expect(await send('first', 'Hello')).toMatchObject({ messageId: first.messageId });
  const second = await send('second', 'Hello');
  expect(mailbox.queuedDeliveryIds(ann.id)).toEqual([first, second].map(({ deliveries }) => deliveries[0]?.id));
});
