/*
 * Gives an agent its own past messages, by search or by reading. Which chats are open depends on
 * the thread that calls: a personal one reaches the agent's tasks, itself and the agent's own
 * chat, any other only itself. Both tools pass message text through withoutSecrets before they
 * shorten it, and both limit the queries to the calling agent.
 */
import { cutText } from '@tevu/contracts/clip-text';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { Effect } from 'effect';
import type { ConversationQueries } from '../../conversations/conversation-queries.ts';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import type { ConversationSearch } from '../../conversations/conversation-search.ts';
import { withoutSecrets } from '../../core/logging/without-secrets.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { ToolHandlers } from './tool-call.ts';
import { ToolRefused, toolResult } from './tool-result.ts';

export interface HistoryPorts {
  readonly runtime: Pick<ConversationRuntime, 'isExecutionThread' | 'isTaskThread'>;
  readonly queries: Pick<ConversationQueries, 'readAgentHistory' | 'readConversationMessages'>;
  readonly search: Pick<ConversationSearch, 'searchConversationMessages'>;
  /** The agent's own chat. */
  readonly ownThreadId: (agentId: string) => string | null;
  readonly tasks: Pick<AgentTaskTurns, 'threadId'>;
}

const FOUND = 10;
const PAGE = 20;
/** Of one message in a list, and of one that is read by itself. */
const LISTED_TEXT = 2000;
const WHOLE_TEXT = 60_000;
/** Around the words that were searched. */
const EXCERPT = 300;

const shown = (message: ConversationMessage, maximum: number) => {
  const { id, author, createdAt, text, attachments = [] } = message;
  // Secrets are removed before the cut, since a cut could split one so that it is no longer
  // recognised. The omitted count starts from the stored text: 2500 characters at a maximum of
  // 2000 report 500.
  return {
    messageId: id,
    author,
    createdAt,
    text: cutText(withoutSecrets(text), maximum),
    ...(text.length > maximum && { omittedCharacters: text.length - maximum }),
    ...(attachments.length > 0 && { files: attachments.map(({ name }) => name) }),
  };
};

const excerptOf = (text: string, query: string): string => {
  const place = text.toLocaleLowerCase().indexOf(query.trim().toLocaleLowerCase());
  // A match at 400 starts the excerpt at 250, leaving 150 characters before it. When the query is
  // not found as one phrase, place is -1 and the excerpt begins at the start of the text.
  const start = Math.max(0, place - EXCERPT / 2);
  return `${start > 0 ? '…' : ''}${cutText(text.slice(start), EXCERPT)}${text.length > start + EXCERPT ? '…' : ''}`;
};

/** An agent's own past chats. What it hears from its person stays out of the chats that it has with others. */
export const historyTools = ({ runtime, queries, search, ownThreadId, tasks }: HistoryPorts): ToolHandlers => {
  // A task thread counts as personal even when it is an execution thread.
  const isPersonal = (threadId: string) => !runtime.isExecutionThread(threadId) || runtime.isTaskThread(threadId);
  return {
    history_search: Effect.fn('tools.history_search')(function* ({ agentId, threadId, input: { query, limit = FOUND } }) {
      if (!isPersonal(threadId)) {
        throw new ToolRefused('Earlier chats cannot be searched from here. Read this chat with history_read.');
      }
      const request = { query, limit, agentIds: [agentId], includeSideThreads: true };
      const { results, total } = yield* search.searchConversationMessages(request);
      const messages = results.map(({ message: { id, author, createdAt, text }, taskId }) => ({
        messageId: id,
        ...(taskId !== undefined && { taskId }),
        author,
        createdAt,
        excerpt: excerptOf(withoutSecrets(text), query),
      }));
      return toolResult({ total, messages });
    }),

    history_read: ({ agentId, threadId, input: { messageId, taskId, limit = PAGE, author, before } }) => {
      const task = taskId === undefined ? null : tasks.threadId(taskId);
      // The order matters: a message is looked for in the task first, then in this chat, then in
      // the agent's own chat, and the first hit is returned.
      const open = isPersonal(threadId) ? [task, threadId, ownThreadId(agentId)] : [threadId];
      // In a personal chat a taskId leaves only that task, with no falling back to other chats.
      // Elsewhere the single entry is the calling thread, so a taskId opens nothing more.
      const threads = taskId === undefined ? open : open.slice(0, 1);
      if (messageId !== undefined) {
        const [message] = threads.flatMap((thread) => queries.readConversationMessages(agentId, thread, [messageId]));
        if (message === undefined) throw new ToolRefused('There is no such message. Find messages with history_search.');
        return toolResult({ messages: [shown(message, WHOLE_TEXT)] });
      }
      const [thread = null] = threads.filter((one) => one !== null);
      const { messages } = queries.readAgentHistory(agentId, thread, {
        limit,
        ...(author && { author }),
        ...(before && { before }),
      });
      return toolResult({ messages: messages.map(({ message }) => shown(message, LISTED_TEXT)) });
    },
  };
};
