import { createSignal } from 'solid-js';
import { createScopeGuard } from '../../../../scope-guard.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import type { ChatJumps } from './chat-jumps.ts';
import { flash } from './flash.ts';

/** From a reply to the message that it answers, and back again. */
export const createReplies = (jumps: ChatJumps) => {
  const isCurrent = createScopeGuard();
  const [loadingId, setLoadingId] = createSignal<string | null>(null);
  const [unavailableId, setUnavailableId] = createSignal<string | null>(null);
  const [returnId, setReturnId] = createSignal<string | null>(null);
  const [isJumping, setJumping] = createSignal(false);

  const jump = async (work: () => Promise<void>): Promise<void> => {
    if (isJumping()) return;
    setJumping(true);
    await work();
    if (isCurrent()) setJumping(false);
  };

  return {
    /** The reply whose message is being loaded. */
    loadingId,
    /** The reply whose message is gone. */
    unavailableId,
    /** The reply to which the reader can go back. */
    returnId,
    isJumping,
    open: ({ id, replyToMessageId }: Pick<AgentMessage, 'id' | 'replyToMessageId'>): Promise<void> =>
      jump(async () => {
        if (!replyToMessageId) return;
        setUnavailableId(null);
        setLoadingId(id);
        const row = await jumps.reveal(replyToMessageId).catch(() => {
          if (isCurrent()) setUnavailableId(id);
          return null;
        });
        if (!isCurrent()) return;
        setLoadingId(null);
        if (!row) return;
        flash(row);
        setReturnId(id);
      }),
    back: (): Promise<void> =>
      jump(async () => {
        const id = returnId();
        setReturnId(null);
        const row = id === null ? null : await jumps.reveal(id).catch(() => null);
        if (!row || !isCurrent()) return;
        flash(row);
        row.querySelector<HTMLElement>('.tevu-quoted-message > button')?.focus({ preventScroll: true });
      }),
    /** The reader stays where he is. */
    stay: (): void => void setReturnId(null),
  };
};
export type Replies = ReturnType<typeof createReplies>;
