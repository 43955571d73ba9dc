/*
 * Draws a card for each durable approval of one agent that was seen open while this component
 * lived, and keeps it after the end until the person closes it. The memo reduces the approvals to
 * request ids, and each card looks its approval up again by id, so a new status reaches the card
 * already on screen. Answers go out through the turns context, while closing only adds the id to a
 * local set.
 */
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { useComposers } from '../../../composer/composers-context.tsx';
import { useNoticeLive } from '../../../composer/notices/notice-live.tsx';
import { useServers } from '../../../servers/servers-context.tsx';
import { useConversation } from '../../conversation-context.tsx';
import type { AgentProfile } from '../../model/agent-profile.ts';
import { agentChat } from '../../model/chat-target.ts';
import { useTurns } from '../../turns-context.tsx';
import { returnFocus } from '../return-focus.ts';
import { ApprovalCard } from './approval-card.tsx';
import { APPROVAL_TITLE } from './command-approval-card.tsx';
import { delegationOutcome } from './delegation-details.tsx';

/** Work that an agent wants to hand to others, and that costs more than it may spend by itself. */
export const HandoffCards = (props: { readonly agent: AgentProfile }) => {
  const { t } = useText();
  const turns = useTurns();
  const composers = useComposers();
  const { chat } = useConversation();
  const { activeServer, activeServerId } = useServers();
  // Read once and not tracked, so the focus target below keeps this server and agent. A server
  // must be active when the component is created.
  const serverId = activeServerId()!;
  const agentId = props.agent.id;

  const handoff = (requestId: RequestId) => chat(agentId).durableApprovals.find((one) => one.requestId === requestId);
  const [closed, setClosed] = createSignal<ReadonlySet<RequestId>>(new Set());
  /** Handoffs that the person has seen wait here: how they end shows too, until it is closed. */
  const seenWaiting = new Set<RequestId>();
  // Ids rather than approval objects, because For keeps a row only while its item stays the same
  // value; a replaced object would rebuild the card. The plain set is filled before the filter
  // reads it, so it needs no signal. An approval first met after its end is never added and shows
  // no card.
  const handoffs = createMemo(() => {
    const ids = chat(agentId).durableApprovals.map(({ requestId, delegation }) => {
      if (!delegationOutcome(delegation?.status)) seenWaiting.add(requestId);
      return requestId;
    });
    return ids.filter((requestId) => seenWaiting.has(requestId) && !closed().has(requestId));
  });
  // Only a remote server can count as out of reach; with any other kind the state is not looked
  // at.
  const isReachable = (): boolean => activeServer()?.kind !== 'remote' || activeServer()?.state === 'online';
  useNoticeLive(() =>
    handoffs().length === 0 ? '' : t('prompt.asks', { name: props.agent.name, question: t(APPROVAL_TITLE['delegation-budget']) }),
  );

  return (
    <For each={handoffs()}>
      {(requestId) => (
        <Show when={handoff(requestId)}>
          {(waiting) => (
            <ApprovalCard
              ref={(card) => returnFocus(card, () => composers.focusComposer(agentChat(serverId, agentId)))}
              approval={waiting()}
              agentName={props.agent.name}
              online={isReachable()}
              onApprove={() => turns.respondToApproval(waiting(), 'accept')}
              onReject={() => turns.respondToApproval(waiting(), 'decline')}
              onClose={() => setClosed((others) => new Set(others).add(requestId))}
            />
          )}
        </Show>
      )}
    </For>
  );
};
