import { createHash } from 'node:crypto';
import { VISUAL_REPLY_ITEM_TYPE_PREFIX } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { Effect } from 'effect';
import type { GeneratedAttachments } from '../../attachments/generated-attachments.ts';
import type { ConversationQueries } from '../../conversations/conversation-queries.ts';
import { withoutSecrets } from '../../core/logging/without-secrets.ts';
import type { ToolHandlers } from './tool-call.ts';
import { toolResult } from './tool-result.ts';

export interface VisualToolPorts {
  readonly queries: Pick<ConversationQueries, 'storedMessageIds'>;
  readonly generated: Pick<GeneratedAttachments, 'add'>;
}

/** Pages that agents write and show in their chats. */
export const visualTools = ({ queries, generated }: VisualToolPorts): ToolHandlers => ({
  show_visual: Effect.fn('tools.show_visual')(function* ({ agentId, threadId, turnId, callId, input }) {
    // A repeated call shows nothing twice.
    const messageId = `visual-${createHash('sha256')
      .update(JSON.stringify([threadId, turnId, callId]))
      .digest('hex')}`;
    const shown = toolResult({ status: 'shown', messageId });
    if (queries.storedMessageIds(threadId, [messageId]).size > 0) return shown;
    const { html, title, height } = withoutSecrets(input);
    const page = { bytes: Buffer.from(html), name: `${title}.html`, mimeType: 'text/html' };
    const event = { type: 'response.visual-added', detail: { turnId, messageId } };
    yield* generated.add({ agentId, threadId }, [page], event, ({ messages }, attachments) => {
      const message: ConversationMessage = {
        id: messageId,
        turnId,
        author: 'assistant',
        source: 'assistant',
        text: title,
        createdAt: new Date().toISOString(),
        status: 'completed',
        itemType: `${VISUAL_REPLY_ITEM_TYPE_PREFIX}${height}`,
        attachments,
      };
      messages.push(message);
    });
    return shown;
  }),
});
