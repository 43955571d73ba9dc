/*
 * Works out whether the latest answer can be asked for again, and does it. One memo holds the
 * offer that answerRetry() makes from the last answer and the last request; canRetry() compares a
 * message with it, and again() carries it out. Depending on the offer, the words go out as a new
 * message through the composers, or the failed delivery is repeated through the conversation port.
 */
import { useText } from '@tevu/ui/text.tsx';
import { createMemo } from 'solid-js';
import { conversationPort } from '../../../../ports.ts';
import { useComposers } from '../../../composer/composers-context.tsx';
import { useServers } from '../../../servers/servers-context.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import { rightsIn } from '../../model/chat-target.ts';
import { plainRecord } from '../../model/stored-record.ts';
import { useTurns } from '../../turns-context.tsx';
import { useUiErrors } from '../../ui-errors-context.tsx';
import type { ChatSource } from '../chat-source.ts';
import { answerRetry } from './answer-retry.ts';

/** The latest answer of a chat can be asked for once more, while the agent rests. */
export const createRetry = ({ agentId, chat, target }: ChatSource) => {
  const rights = rightsIn(target);
  const { t } = useText();
  const { activeServer } = useServers();
  const { activeTurns } = useTurns();
  const { appendUiError } = useUiErrors();
  const composers = useComposers();

  const offered = createMemo(() => {
    if (!rights.retryAnswer) return null;
    // In 'around' mode the last loaded answer need not be the latest of the chat. Running turns
    // are looked up by agent, so that test is left out where the chat has no single agent.
    if ((agentId !== undefined && activeTurns[agentId] !== undefined) || chat.windowMode === 'around') return null;
    const rows = chat.messages.map(plainRecord);
    const answerAt = rows.findLastIndex(({ author, kind }) => author === 'agent' && kind === 'text');
    const requestAt = rows.findLastIndex(({ author }) => author === 'you');
    // Where nothing was found the index is -1, which reads as undefined.
    const [answer, request] = [rows[answerAt], rows[requestAt]];
    // An answer at 4 with a request at 5 belongs to something earlier, so nothing is offered.
    // Without any request, answerRetry() returns null.
    return answer && answerAt > requestAt
      ? answerRetry(answer, request, agentId !== undefined && activeServer()?.kind !== 'remote')
      : null;
  });

  return {
    canRetry: ({ id }: AgentMessage): boolean => offered()?.answerId === id,
    again: async (): Promise<void> => {
      // Read anew, since the offer may have gone after the menu was opened.
      const retry = offered();
      if (!retry) return;
      if ('text' in retry) return composers.sendMessage(target, { text: retry.text });
      const { threadId } = chat;
      if (agentId === undefined || threadId === null) return;
      const { id: deliveryId, attempt: failedAttemptId } = retry.failed;
      try {
        // failedAttemptId is the turn id of the failed request, so the call names the attempt as
        // well as the delivery.
        await conversationPort().agent.retryFailedMessage({ agentId, threadId, deliveryId, failedAttemptId }, target.serverId);
      } catch (failure) {
        appendUiError(target, failure, t('error.backend.failedMessageRetryUnavailable'));
      }
    },
  };
};
export type Retry = ReturnType<typeof createRetry>;
