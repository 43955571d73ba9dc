import { randomUUID } from 'node:crypto';
import { REQUEST_REFUSED_ITEM_TYPE } from '@tevu/contracts/conversation-item-types';
import { sourceText } from '@tevu/i18n/source-text';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import type { AttentionPlace } from './waiting-items.ts';

/** Why a request is refused without a person: it cannot be shown whole, or more of them wait than anybody answers. */
export type RefusalReason = 'unreadable' | 'too-many';

interface Ports {
  readonly conversations: Pick<ConversationRuntime, 'change'>;
  readonly emitError: (code: string, failure: unknown, agentId?: string) => void;
}

const TEXTS = {
  unreadable: sourceText('status.agent.requestUnreadable'),
  'too-many': sourceText('status.agent.requestsTooMany'),
} as const;

/** Whatever is refused in the person's name stands in the chat, once for what follows each other. */
export const noteRefusal = ({ conversations, emitError }: Ports, place: AttentionPlace | null, reason: RefusalReason): void => {
  const text = TEXTS[reason];
  if (place === null) {
    emitError('request_refused', new Error(text));
    return;
  }
  const { agentId, threadId, turnId } = place;
  try {
    conversations.change({ agentId, threadId }, { type: 'request.refused', detail: { turnId, reason } }, ({ messages }) => {
      const last = messages.at(-1);
      if (last?.itemType === REQUEST_REFUSED_ITEM_TYPE && last.text === text) return;
      messages.push({
        id: `${REQUEST_REFUSED_ITEM_TYPE}-${randomUUID()}`,
        author: 'system',
        source: 'system',
        text,
        createdAt: new Date().toISOString(),
        status: 'completed',
        itemType: REQUEST_REFUSED_ITEM_TYPE,
      });
    });
  } catch (failure) {
    emitError('request_refused', failure, agentId);
  }
};
