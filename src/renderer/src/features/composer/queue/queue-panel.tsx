/*
 * Draws the waiting messages of one agent's chat from two sources: deliveries the queue already
 * holds, and sends from the composers that have not arrived there. Both are narrowed in memos and
 * joined into one list, so a change in the queue, the chat, the running turn or the sends redraws
 * it. Actions on a row go back to the turns or the composers with the current agent id or target.
 */
import type { QueueDelivery } from '@tevu/contracts/queue';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, Show } from 'solid-js';
import { useConversation } from '../../conversation/conversation-context.tsx';
import type { AgentChatTarget } from '../../conversation/model/chat-target.ts';
import { useTurns } from '../../conversation/turns-context.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { useComposers } from '../composers-context.tsx';
import { type PendingSend, pendingSendRowId } from '../outgoing/pending-send.ts';
import { withoutPassingMessages } from './passing-messages.ts';
import { QueueList } from './queue-list.tsx';
import { shownDeliveries, wholeOrder } from './shown-deliveries.ts';

/** A message on its way to the queue stands where it will be, and says that it is not there yet. */
const comingDelivery = (send: PendingSend): QueueDelivery => ({
  id: pendingSendRowId(send),
  messageId: pendingSendRowId(send),
  recipientAgentId: send.target.id,
  sender: { kind: 'user' },
  text: send.draft.text,
  attachments: [...send.draft.attachments],
  replyToMessageId: send.draft.replyToMessageId,
  status: 'queued',
  position: null,
  turnId: null,
  error: null,
  createdAt: send.createdAt,
});

/** The messages that wait for an agent, in the order in which they will start. Stands right above the dock; nothing when none wait. */
export const QueuePanel = (props: { target: AgentChatTarget }) => {
  const { t } = useText();
  const turns = useTurns();
  const { chat } = useConversation();
  const { agentOf } = useAgents();
  const composers = useComposers();
  // A function, not a constant, so that each read follows `props.target` when the panel is given
  // another agent.
  const agentId = (): string => props.target.id;
  const queue = () => turns.queues[agentId()];
  const arrived = withoutPassingMessages(
    () => queue()?.deliveries ?? [],
    () => composers.sendsOf(props.target),
  );

  // Message ids in the chat are compared with delivery ids, so a message that the chat draws
  // leaves the panel. With no deliveries it returns before reading the chat, and new chat messages
  // then don't rerun it.
  const waiting = createMemo((): readonly QueueDelivery[] => {
    const deliveries = arrived();
    if (deliveries.length === 0) return [];
    const drawn = new Set(chat(agentId()).messages.map(({ id }) => id));
    return shownDeliveries({ deliveries, activeTurnId: turns.activeTurns[agentId()], isInChat: (id) => drawn.has(id) });
  });
  // A send and its delivery are matched by `clientMessageId` and `desktopSendId`. A send `s1` gets
  // a row here until a delivery with `desktopSendId` `s1` arrives; without this filter the message
  // would stand twice.
  const coming = createMemo((): readonly QueueDelivery[] => {
    const sendIds = new Set(arrived().map(({ desktopSendId }) => desktopSendId));
    return composers
      .sendsOf(props.target)
      .filter(({ isForQueue, state, clientMessageId }) => isForQueue && state !== 'failed' && !sendIds.has(clientMessageId))
      .map(comingDelivery);
  });
  // Gets `arrived()` rather than `waiting()`, so it also learns of deliveries that the panel
  // leaves out, such as those already drawn in the chat.
  createEffect(() => composers.settle(props.target, arrived()));

  const edited = (): string | null => composers.queueEditOf(props.target)?.deliveryId ?? null;
  // The edit ends only when the cancellation succeeds; otherwise the person keeps what they were
  // editing.
  const cancel = async (id: string): Promise<void> => {
    const isEdited = edited() === id;
    if ((await turns.cancelQueuedMessage(agentId(), id)) && isEdited) composers.endQueuedMessageEdit(props.target);
  };

  const shown = createMemo(() => [...waiting(), ...coming()]);
  const comingIds = createMemo(() => new Set(coming().map(({ id }) => id)));
  // `onReorder` hears only of the rows shown. `wholeOrder` fits them into the full queue and drops
  // the ids of coming rows, which the queue does not know yet.
  return (
    <Show when={shown().length > 0}>
      <QueueList
        deliveries={shown()}
        hold={
          <Show when={queue()?.hold}>
            {(hold) => <p class="agent-queue-hold">{t('queue.hold.channelTask', { channel: hold().channelName })}</p>}
          </Show>
        }
        nameOf={(kind, id) => (kind === 'agent' ? agentOf(id)?.name : undefined)}
        editedId={edited()}
        canSteer={turns.activeTurns[agentId()] !== undefined}
        isComing={(id) => comingIds().has(id)}
        isHeld={(id) => comingIds().has(id) && composers.isHeld(props.target)}
        onSteer={(id) => void turns.steerQueuedMessage(agentId(), id)}
        onEdit={(delivery) => composers.editQueuedMessage(props.target, delivery)}
        onCancel={(id) => void cancel(id)}
        onReorder={(ids) => void turns.reorderQueue(agentId(), wholeOrder(queue()?.deliveries ?? [], ids))}
        onFocusLeft={() => {
          const composer = composers.open.of(props.target);
          if (composer) composers.open.offerFocus(composer);
        }}
      />
    </Show>
  );
};
