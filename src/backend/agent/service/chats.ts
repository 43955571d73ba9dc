import { randomUUID } from 'node:crypto';
import { agentNewChatAllowed } from '@tevu/contracts/agents';
import type {
  ConversationPageRequest,
  FileSearchInput,
  MessagePinChange,
  MessageReactionChange,
  MessageSearchInput,
  ReadMark,
} from '@tevu/contracts/chat-requests';
import { cutText } from '@tevu/contracts/clip-text';
import type {
  ConversationPage,
  ConversationReadState,
  FileSearchPage,
  MessagePin,
  MessageSearchPage,
} from '@tevu/contracts/conversation-snapshot';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import { listMessagePins, pinMessage, unpinMessage } from '../../conversations/message-pins.ts';
import type { Caller } from '../../core/caller.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { AgentBusyError, type AgentOperationFailed, rewrap, sync } from './failures.ts';

const logger = createTevuLogger('chats');
const PIN_PREVIEW = 200;
const CONTEXT_RESET = 'context-reset';

type Operation<Value = void> = Effect.Effect<Value, AgentOperationFailed>;

/** The chats of agents. Each caller has read them up to a place of their own. */
export interface Chats {
  readConversationPage(request: ConversationPageRequest, caller: Caller): ConversationPage;
  /** `agentIds`: those that the asker may see. */
  searchConversationMessages(request: MessageSearchInput, agentIds: readonly string[]): Operation<MessageSearchPage>;
  searchConversationFiles(request: FileSearchInput, agentIds: readonly string[]): Operation<FileSearchPage>;
  /** By agent. */
  listConversationReads(agentIds: ReadonlySet<string>, caller: Caller): Record<string, ConversationReadState>;
  markConversationRead(mark: ReadMark, caller: Caller): ConversationReadState;
  markConversationUnread(agentId: string, caller: Caller): ConversationReadState;
  listMessagePins(ownerId: string): MessagePin[];
  setMessagePin(change: MessagePinChange): void;
  /** The person's own; null takes it away. */
  setMessageReaction(change: MessageReactionChange): Operation;
  /** The chat stays, and the agent forgets it. */
  clearAgentContext(agentId: string): Operation;
  /** The agent itself asks for a fresh start. It comes once nothing waits in its chat, unless a message comes first. */
  requestNewChat(agentId: string): void;
  dropRequestedNewChat(agentId: string): void;
  startRequestedNewChat(agentId: string): void;
}

export const chats = ({
  agents: { store },
  conversations,
  database,
  events,
  mailbox,
  preferences,
  turns,
}: AgentCollaborators): Chats => {
  const { reads, runtime, search, sync: mailboxSync } = conversations;
  const threadOf = (agentId: string): string | null => store.require(agentId).threadId;

  const newChats = new Set<string>();

  const clearContext = (agentId: string): void => {
    const agent = store.require(agentId);
    if (turns.threads.mainContextBusy(agent) || mailbox.hasUnfinishedDeliveryOutsideTasks(agentId)) {
      throw new AgentBusyError(sourceText('error.agent.waitBeforeClearContext'));
    }
    if (agent.threadId === null) return;
    const { threadId } = agent;
    runtime.change({ agentId }, { type: 'thread.context-cleared' }, ({ messages }) => {
      // First: a mark in a chat that its agent still remembers would deceive.
      turns.threads.endThreadContext(threadId);
      const last = messages.at(-1);
      if (last === undefined || last.itemType === CONTEXT_RESET) return;
      messages.push({
        id: `${CONTEXT_RESET}-${randomUUID()}`,
        author: 'system',
        source: 'system',
        text: sourceText('status.agent.contextCleared'),
        createdAt: new Date().toISOString(),
        status: 'completed',
        itemType: CONTEXT_RESET,
      });
    });
  };

  return {
    readConversationPage: ({ agentId, anchor, limit }, caller) => {
      const threadId = threadOf(agentId);
      const page = mailboxSync.readConversationPage(agentId, threadId, anchor, limit, caller.exclusions);
      return { ...page, readState: reads.readStateForThread(caller.id, threadId, caller.exclusions) };
    },

    searchConversationMessages: ({ agentId, ...request }, agentIds) =>
      rewrap(
        search.searchConversationMessages({
          ...request,
          agentIds: agentIds.filter((id) => agentId === undefined || id === agentId),
        }),
      ),
    searchConversationFiles: (request, agentIds) => rewrap(search.searchConversationFiles({ ...request, agentIds })),

    listConversationReads: (agentIds, caller) =>
      reads.listStates(
        caller.id,
        store.list().filter(({ id }) => agentIds.has(id)),
        caller.exclusions,
      ),
    markConversationRead: ({ agentId, throughMessageId }, caller) =>
      reads.markReadForThread(caller.id, threadOf(agentId), throughMessageId, caller.exclusions),
    markConversationUnread: (agentId, caller) => reads.markUnreadForThread(caller.id, threadOf(agentId)),

    listMessagePins: (ownerId) => listMessagePins(database.connection, ownerId),
    setMessagePin: ({ ownerId, messageId, pinned, preview = '' }) => {
      const pin = { messageId, preview: cutText(preview, PIN_PREVIEW), pinnedAt: new Date().toISOString() };
      if (pinned) pinMessage(database.connection, ownerId, pin);
      else unpinMessage(database.connection, ownerId, messageId);
      events.emit({ type: 'message-pins-changed', ownerId });
    },

    setMessageReaction: ({ agentId, messageId, emoji }) =>
      sync(() =>
        runtime.change({ agentId }, { type: 'message.reaction-changed' }, (snapshot) => {
          if (runtime.addStoredMessage(snapshot, messageId) === null) {
            throw new Error(sourceText('error.agent.messageUnavailable'));
          }
          mailbox.setReaction(agentId, messageId, { kind: 'user' }, emoji);
          mailboxSync.syncMailboxMessages(snapshot);
        }),
      ),

    clearAgentContext: (agentId) => sync(() => clearContext(agentId)),

    requestNewChat: (agentId) => void newChats.add(agentId),
    dropRequestedNewChat: (agentId) => void newChats.delete(agentId),
    startRequestedNewChat: (agentId) => {
      if (!newChats.delete(agentId)) return;
      const agent = store.get(agentId);
      // The person can have changed their mind.
      if (agent === null || !agentNewChatAllowed(agent, preferences.agentDefaults.get())) return;
      try {
        clearContext(agentId);
        logger.info('An agent started a new chat.', { agentId });
      } catch (failure) {
        if (failure instanceof AgentBusyError) newChats.add(agentId);
        else events.emitError('agent_new_chat_failed', failure, agentId);
      }
    },
  };
};
