/*
 * Checks which waiting message starts a lane's next turn and which others that turn reads along
 * with it. Each test fills a temporary mailbox through `say` for the person and `tell` for agents,
 * then moves deliveries through starting and settling by hand. That order matters, since a started
 * delivery blocks its lane and an open request holds back the answers to it.
 */
import { describe, expect, test } from 'vitest';
import { temporaryMailbox } from './testing/temporary-mailbox.ts';

describe('what starts next', () => {
  test('20 agents with 100 waiting messages each work oldest first, in the chat and in every task', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const agents = Array.from({ length: 20 }, (_, number) => `agent-${number}`);
    for (let number = 0; number < 100; number += 1) {
      // Every fourth message goes to the side task, so each agent gets 25 there (0, 4, ... 96) and
      // 75 in the chat.
      for (const agentId of agents) say(agentId, `${number}`, number % 4 === 0 ? { taskId: `${agentId}-task` } : {});
    }
    for (const agentId of agents) {
      for (const taskId of [null, `${agentId}-task`]) {
        const texts: number[] = [];
        for (let next = mailbox.nextQueued(agentId, taskId); next !== null; next = mailbox.nextQueued(agentId, taskId)) {
          texts.push(Number(next.delivery.text));
          mailbox.markStarting([next.delivery.id]);
          // The started delivery keeps the lane busy until it is settled, even though more
          // messages wait.
          expect(mailbox.nextQueued(agentId, taskId)).toBeNull();
          mailbox.settleDeliveries([next.delivery.id], 'completed');
        }
        expect(texts).toEqual(
          Array.from({ length: 100 }, (_, number) => number).filter((n) => (n % 4 === 0) === (taskId !== null)),
        );
      }
    }
  });

  test('an answer waits until all who were asked are done', async () => {
    const { mailbox, say, tell } = await temporaryMailbox();
    const request = tell('ann', ['ben', 'cleo'], 'How far are you?');
    const [toBen = '', toCleo = ''] = mailbox.delegationTree(request)?.nodes.map(({ delivery }) => delivery.id) ?? [];
    mailbox.markStarting([toBen]);
    mailbox.markStarting([toCleo]);
    tell('ben', ['ann'], 'Done', { replyToMessageId: request });
    mailbox.settleDeliveries([toBen], 'completed');
    // Ben has answered, but Cleo's delivery of the same request is still open, which holds his
    // answer.
    expect(mailbox.nextQueued('ann')).toBeNull();

    const question = say('ann', 'Any news?');
    expect(mailbox.nextQueued('ann')?.delivery.id).toBe(question);
    expect(mailbox.repliesToStartWith(question).map(({ delivery }) => delivery.text)).toEqual(['Done']);

    mailbox.settleDeliveries([toCleo], 'failed', 'The program ended.');
    // A failed delivery is over too, so the hold ends. The answer was queued before the question
    // and therefore comes first now.
    expect(mailbox.nextQueued('ann')?.delivery.text).toBe('Done');
    expect(mailbox.unansweredRecipients(request)).toEqual(['cleo']);
  });

  test('one turn reads a run of messages by one person, up to whatever else waits between them', async () => {
    const { mailbox, say, tell } = await temporaryMailbox();
    const first = say('ann', 'one');
    say('ann', 'two');
    say('ann', 'in a task', { taskId: 'task' });
    say('ann', 'three');
    tell('ben', ['ann'], 'from a teammate');
    say('ann', 'four');
    // The task message is in another lane and does not break the run; Ben's message does, so
    // "four" is left for later.
    expect(mailbox.userMessagesToStartWith(first).map(({ delivery }) => delivery.text)).toEqual(['two', 'three']);
    say('cleo', 'mine');
    const other = say('cleo', 'of a member', { senderMember: { id: 'member', name: 'Mia' } });
    expect(mailbox.userMessagesToStartWith(other)).toEqual([]);
  });
});
