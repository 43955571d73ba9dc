/*
 * Keeps the pins of one chat in a signal and sends changes of them through the conversation port.
 * The list is read at creation and again on each change event for the same owner. Pinning and
 * unpinning never touch the signal themselves, so the shown pins change only when a read comes
 * back. An effect compares the pins with the plans among the loaded messages and moves a pin from
 * an older plan to the newest one.
 */
import type { MessagePin } from '@tevu/contracts/conversation-snapshot';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, untrack } from 'solid-js';
import { conversationPort } from '../../../../ports.ts';
import { createScopeGuard } from '../../../../scope-guard.ts';
import { messagePreview } from '../../../composer/queue/shown-deliveries.ts';
import { useServers } from '../../../servers/servers-context.tsx';
import { useAgents } from '../../../workspace/agents-context.tsx';
import { useAgentEvents } from '../../agent-events-context.tsx';
import type { ChatRows } from '../../conversations.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { type ChatTarget, rightsIn } from '../../model/chat-target.ts';
import { plainRecord } from '../../model/stored-record.ts';
import { useUiErrors } from '../../ui-errors-context.tsx';
import { planPinReplacement } from './plan-pin.ts';

/** What the person keeps in sight of one chat. */
export const createMessagePins = (target: ChatTarget, chat: ChatRows) => {
  const { t } = useText();
  const { onAgentEvent } = useAgentEvents();
  const { activeServer } = useServers();
  const { agentOf } = useAgents();
  const { appendUiError } = useUiErrors();
  const isCurrent = createScopeGuard();
  /** Of an agent or a channel. */
  const { id: ownerId, serverId } = target;
  const { agent: port } = conversationPort();
  /** A server keeps no pins for others. */
  const canPin = (): boolean => rightsIn(target).pin && activeServer()?.kind !== 'remote';
  const fail = (failure: unknown): void => appendUiError(target, failure, t('chat.pins.failed'));

  const [pins, setPins] = createSignal<readonly MessagePin[]>([]);
  // Counts the reads begun, so that a late answer cannot overwrite a newer one: if read 2 answers
  // before read 1, read 1 finds its own number 1 against 2 and is dropped.
  let reads = 0;
  const read = async (): Promise<void> => {
    reads += 1;
    const own = reads;
    const known = await port.listMessagePins(ownerId, serverId);
    if (isCurrent() && own === reads) setPins(known);
  };
  // Untracked, so that signals behind canPin do not make the surrounding scope run again.
  if (untrack(canPin)) void read().catch(fail);
  onAgentEvent('message-pins-changed', (changed) => changed.ownerId === ownerId && void read().catch(fail));

  const previewOf = ({ body, attachments = [] }: AgentMessage): string => {
    const nameOf = (kind: string, id: string) => (kind === 'agent' ? agentOf(id)?.name : undefined);
    return messagePreview({ text: body, attachments: [...attachments] }, nameOf, '').slice(0, 200);
  };
  // Null unpins. An empty preview still pins, because only null is tested. A failure is reported
  // here, so callers can drop the promise.
  const set = (messageId: string, preview: string | null): Promise<void> =>
    port
      .setMessagePin({ ownerId, messageId, pinned: preview !== null, ...(preview !== null && { preview }) }, serverId)
      .catch(fail);

  const plans = createMemo(() => chat.messages.map(plainRecord).filter(({ kind }) => kind === 'plan'));
  createEffect(() => {
    // Outside the latest window the last loaded plan need not be the newest, and a pin would move
    // to the wrong one.
    if (chat.windowMode !== 'latest' || pins().length === 0) return;
    const change = planPinReplacement(
      pins().map(({ messageId }) => messageId),
      plans().map((plan) => ({ id: plan.id, preview: previewOf(plan) })),
    );
    for (const id of change?.unpinIds ?? []) void set(id, null);
    if (change?.pin) void set(change.pin.id, change.pin.preview);
  });

  const isPinned = (messageId: string): boolean => pins().some((pin) => pin.messageId === messageId);
  return {
    /** Oldest first. */
    all: pins,
    canPin,
    isPinned,
    toggle: (row: AgentMessage): void => void set(row.id, isPinned(row.id) ? null : previewOf(row)),
    unpin: (messageId: string): void => void set(messageId, null),
  };
};
export type MessagePins = ReturnType<typeof createMessagePins>;
