import type { TeamChatStore } from '../../../backend/team/host/team-chat.ts';
import type { TeamApi } from '../team-api.ts';
import type { TeamPeople } from '../team-people.ts';

/** Who is there, and what members write to each other. */
export const servePeople = (api: TeamApi, people: TeamPeople, chat: TeamChatStore): void => {
  api.serve('team', { presence: () => people.presence });
  api.serve('direct', {
    threads: ({ id }) => chat.listThreads(id),
    messages: (message, { id }) => people.sendDirectMessage(id, message),
    conversation: ({ memberId }, { id }) => chat.readConversation(id, memberId),
    page: ({ anchor, limit, memberId }, { id }) => chat.readConversationPage(id, memberId, anchor, limit),
    read: ({ memberId, throughSequence }, { id }) => chat.markRead(id, memberId, throughSequence),
  });
};
