/*
 * Runs handoffs between agents against a temporary mailbox, from the queued message to the tree,
 * the budget and a person's decision. The tests first queue a message and start a turn on it,
 * because a handoff finds its place through what the agent read in that turn. One test works on
 * the mailbox directly; the others send through `DelegationApprovals` with ports that they can
 * replace. Each test opens its own mailbox, so none depends on what another left behind.
 */
import { Effect } from 'effect';
import { describe, expect, test } from 'vitest';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { type TemporaryMailbox, temporaryMailbox } from '../testing/temporary-mailbox.ts';
import { type ApprovalPorts, AUTOMATIC_HANDOFFS, DelegationApprovals } from './approvals.ts';

/**
 * Takes the next waiting delivery through starting to running under the given turn id. Something
 * must be queued for the agent first; the error names the agent when nothing is.
 */
const startTurn = ({ mailbox }: TemporaryMailbox, agentId: string, turnId: string): void => {
  const next = mailbox.nextQueued(agentId);
  if (next === null) throw new Error(`Nothing waits for ${agentId}.`);
  mailbox.markStarting([next.delivery.id]);
  mailbox.markRunning(next.delivery.id, turnId);
};

/**
 * The given ports are spread last and win over the defaults.
 */
const approvalsOver = ({ database, mailbox }: TemporaryMailbox, ports: Partial<ApprovalPorts> = {}): DelegationApprovals =>
  new DelegationApprovals({
    database,
    mailbox,
    // Upper case shows in the result texts that the name came from this port: "BEN", not "ben".
    agentName: (agentId) => agentId.toUpperCase(),
    neverAsks: () => false,
    // Fails for any path, so a test that attaches files brings its own port.
    prepareFile: (_agentId, path) => Effect.fail({ cause: new Error(`${path} is missing.`) }),
    onSent: () => {},
    ...ports,
  });

/**
 * The default key joins the turn and the recipients, as in "call:turn:ben". The same recipients in
 * the same turn therefore count as a repeated call, unless `more` sets another key.
 */
const handoff = (turnId: string, recipientAgentIds: string[], more: object = {}) => ({
  agentId: 'lead',
  turnId,
  threadId: 'chat',
  recipientAgentIds,
  text: 'Please help',
  paths: [],
  replyToMessageId: null,
  idempotencyKey: `call:${turnId}:${recipientAgentIds}`,
  ...more,
});

describe('work that agents hand on', () => {
  test('stands in one tree below its request, and the person stops a branch with all below it', async () => {
    const box = await temporaryMailbox();
    const { mailbox, say, tell } = box;
    const root = mailbox.getDelivery(say('lead', 'Write the report'))?.delivery.messageId ?? '';
    startTurn(box, 'lead', 'turn-1');
    // The request has no delegation of its own, so it is both root and parent, and the handoff
    // gets depth 0 + 1.
    const toBoth = mailbox.delegationForSend('lead', 'turn-1', null);
    expect(toBoth).toEqual({ rootMessageId: root, parentMessageId: root, depth: 1 });
    const request = tell('lead', ['ben', 'cleo'], 'Collect', { delegation: toBoth ?? undefined, sourceTurnId: 'turn-1' });
    startTurn(box, 'ben', 'turn-2');
    tell('ben', ['dan'], 'Count', { delegation: mailbox.delegationForSend('ben', 'turn-2', null) ?? undefined });

    // An answer continues the work of its request, so it starts no deeper branch.
    mailbox.settleDeliveries([mailbox.findDeliveryByTurn('turn-1')?.delivery.id ?? ''], 'completed');
    tell('ben', ['lead'], 'Here', { replyToMessageId: request });
    // Nobody works below cleo, so this cancels one delivery and leaves ben's branch alone.
    for (const { id } of mailbox.delegationSubtree(mailbox.queuedDeliveryIds('cleo')[0] ?? '')) mailbox.cancelNow('cleo', id);
    mailbox.settleDeliveries([mailbox.findDeliveryByTurn('turn-2')?.delivery.id ?? ''], 'completed');
    startTurn(box, 'lead', 'turn-3');
    // In this turn lead reads ben's answer to its own handoff. The new place is that of the
    // handoff, depth 1, and not a level below the answer.
    expect(mailbox.delegationForSend('lead', 'turn-3', null)).toEqual(toBoth);

    const tree = mailbox.shownDelegationTree({ rootMessageId: root }, (id) => id);
    // Ben's answer is missing here because it is a reply and stands in no tree.
    expect(tree?.nodes.map(({ agentId, depth, status }) => [agentId, depth, status])).toEqual([
      ['lead', 0, 'completed'],
      ['ben', 1, 'completed'],
      ['cleo', 1, 'cancelled'],
      ['dan', 2, 'queued'],
    ]);
    const ben = tree?.nodes[1];
    // Dan's parent is the delivery to ben, not the message that ben shares with cleo.
    expect(tree?.nodes[3]?.parentDeliveryId).toBe(ben?.deliveryId);
    expect([ben?.startedAt, ben?.endedAt]).not.toContain(null);
    expect(mailbox.delegationSubtree(ben?.deliveryId ?? '').map(({ recipientAgentId }) => recipientAgentId)).toEqual([
      'ben',
      'dan',
    ]);
    // Counted by recipient: the message to ben and cleo gives two and the one to dan gives one.
    // Cleo's still counts after it was cancelled.
    expect(mailbox.delegatedDeliveryCount(root)).toBe(3);

    await runCauseEffect(mailbox.cancelDelegationBudget({ rootMessageId: root }));
    expect(() => tell('lead', ['ben'], 'More', { delegation: toBoth ?? undefined })).toThrow('The person stopped the request');
  });

  test('goes out by itself within the budget; beyond it a person decides, once for each message', async () => {
    const box = await temporaryMailbox();
    const { mailbox, say } = box;
    const kept = await box.attach('kept.txt');
    const prepareFile: ApprovalPorts['prepareFile'] = (_agentId, path) =>
      path === '/kept.txt' ? Effect.succeed(kept.id) : Effect.fail({ cause: new Error(`${path} is missing.`) });
    const approvals = approvalsOver(box, { prepareFile });
    const send = (...of: Parameters<typeof handoff>) => runCauseEffect(approvals.send(handoff(...of)));
    say('lead', 'Ask everyone');
    startTurn(box, 'lead', 'turn');
    // One message to this many recipients uses up the whole automatic budget of the request.
    const many = Array.from({ length: AUTOMATIC_HANDOFFS }, (_, number) => `agent-${number}`);
    expect(await send('turn', many)).toMatchObject({ status: 'sent', newlySent: true });
    // The same key again reports the handoff as sent without sending it a second time.
    expect(await send('turn', many)).toMatchObject({ status: 'sent', newlySent: false });

    const asked = [
      await send('turn', ['ben']),
      await send('turn', ['cleo']),
      await send('turn', ['dan'], { paths: ['/kept.txt', '/gone.txt'] }),
    ];
    // A repeated call also finds the request that already waits, instead of asking the person
    // twice.
    expect(await send('turn', ['ben'])).toEqual(asked[0]);
    // Requests come in the order in which they were made, which matches the three sends above.
    const [ben = '', cleo = '', dan = ''] = mailbox.delegationBudgetRequests().map(({ requestId }) => requestId);
    await runCauseEffect(approvals.respond({ requestId: ben, decision: 'accept' }));
    await runCauseEffect(approvals.respond({ requestId: cleo, decision: 'decline' }));
    await runCauseEffect(approvals.respond({ requestId: dan, decision: 'accept' }));
    // A decision is final; answering the same request again fails.
    await expect(runCauseEffect(approvals.respond({ requestId: ben, decision: 'accept' }))).rejects.toThrow();

    // Dan's was accepted but failed, since one of its two files could not be prepared.
    expect(mailbox.durableApprovals('lead', 'chat').map(({ delegation }) => delegation?.status)).toEqual([
      'sent',
      'declined',
      'failed',
    ]);
    expect(['ben', 'cleo', 'dan'].map((agentId) => mailbox.hasUnfinishedDelivery(agentId))).toEqual([true, false, false]);
    // Lead hears about each outcome through a queued message, the failed one included.
    const heard = mailbox.listQueue('lead').deliveries.filter(({ status }) => status === 'queued');
    expect(heard.map(({ text }) => text)).toEqual([
      expect.stringContaining('BEN was allowed and has been sent'),
      expect.stringContaining('CLEO was not allowed'),
      expect.stringContaining('gone.txt could not be attached'),
    ]);
    // Its own chat has the cards.
    const shown = mailbox.conversationMessages('lead').map(({ text }) => text);
    expect(shown.filter((text) => heard.some((message) => message.text === text))).toEqual([]);
    // The file that could be prepared is removed again when the handoff it was meant for fails.
    expect(kept.exists()).toBe(false);
  });

  test('needs the person once when its sender must ask and its recipient never does', async () => {
    const box = await temporaryMailbox();
    const { mailbox, say, tell } = box;
    const approvals = approvalsOver(box, { neverAsks: (agentId) => agentId === 'free' });
    // Gives each call a key of its own, so that sending to the same agent again is a new handoff
    // and no repeat.
    let calls = 0;
    const send = (turnId: string, recipient: string, more: object = {}) =>
      runCauseEffect(approvals.send(handoff(turnId, [recipient], { idempotencyKey: `call ${calls++}`, ...more })));
    say('lead', 'Ask the others');
    startTurn(box, 'lead', 'turn');
    expect(await send('turn', 'ben')).toMatchObject({ status: 'sent' });
    // The budget has room, as the send to ben just showed; it is the recipient that makes this one
    // wait.
    const asked = await send('turn', 'free');
    expect(asked).toMatchObject({ status: 'awaiting_user_approval', request: { approval: { unasked: ['free'] } } });
    expect(mailbox.queuedDeliveryIds('free')).toEqual([]);

    // A reply to what asked for none, or was written by somebody else, is no answer.
    const [news, question] = [false, true].map((expectsReply) => tell('free', ['lead'], 'Hello', { expectsReply }));
    // `news` expects no reply, and "unknown" names no message, so neither lets the handoff pass as
    // an answer.
    for (const replyToMessageId of [news, 'unknown']) {
      expect(await send('turn', 'free', { replyToMessageId })).toMatchObject({ status: 'awaiting_user_approval' });
    }
    expect(await send('turn', 'free', { replyToMessageId: question })).toMatchObject({ status: 'sent' });

    // Narrows the type so that `request` can be read; the expectation above does not do that for
    // the compiler.
    if (asked.status === 'sent') throw new Error('It was sent unasked.');
    await runCauseEffect(approvals.respond({ requestId: asked.request.requestId, decision: 'accept' }));
    // The person's consent holds for further handoffs to this agent under the same request.
    expect(await send('turn', 'free')).toMatchObject({ status: 'sent' });
    // Every other request begins anew.
    say('chief', 'Something else');
    startTurn(box, 'chief', 'next');
    expect(await send('next', 'free', { agentId: 'chief' })).toMatchObject({ status: 'awaiting_user_approval' });
  });

  test('is sent after a restart when the application ended while it was being sent', async () => {
    const box = await temporaryMailbox();
    box.say('lead', 'Ask');
    startTurn(box, 'lead', 'turn');
    // One recipient more than the budget allows, so the whole message waits for a person.
    const recipients = Array.from({ length: AUTOMATIC_HANDOFFS + 1 }, (_, number) => `agent-${number}`);
    await runCauseEffect(approvalsOver(box).send(handoff('turn', recipients)));
    const [request] = box.mailbox.delegationBudgetRequests();
    if (request === undefined) throw new Error('Nobody was asked.');
    // Puts the request into the state that it has while it is being sent, as if the application
    // had ended there.
    box.mailbox.saveDelegationBudgetRequest({ ...request, status: 'committing' });

    const mailbox = await box.reopen();
    // Resuming twice shows that the second run does not send again: agent-0 ends up with one
    // delivery.
    for (let start = 0; start < 2; start += 1) await runCauseEffect(approvalsOver({ ...box, mailbox }).resume());
    expect(mailbox.delegationBudgetRequest(request.requestId)?.status).toBe('sent');
    expect(mailbox.queuedDeliveryIds('agent-0')).toHaveLength(1);
  });
});
