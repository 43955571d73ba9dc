import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import type { Page } from '@tevu/shell/page';
import type { TeamChatStore } from '../../backend/team/host/team-chat.ts';
import type { JoinedServers } from '../../backend/team/joined/joined-servers.ts';
import type { TeamPeople } from '../team-api/team-people.ts';
import type { GroupHandlers } from './requests.ts';

const { direct } = TEAM_API_ROUTES;

/** The people of the own team, and those of joined servers. */
export const teamPeopleHandlers = (joined: JoinedServers, people: TeamPeople, chat: TeamChatStore) => {
  const own = () => people.ownDevice.memberId;
  const presence = { local: () => people.presence, remote: (serverId: string) => joined.presence(serverId) };
  return {
    getPresence: presence,
    getPresenceFor: presence,
    setTyping: {
      local: ({ agentId, typing }) => people.setTyping(people.ownDevice, typing ? agentId : null),
      remote: (notice, serverId) => joined.tell(serverId, { type: 'team-typing', ...notice }),
    },
    listDirectThreads: {
      local: () => chat.listThreads(own()),
      remote: (serverId) => joined.call(serverId, direct.threads),
    },
    readDirectConversation: {
      local: (memberId) => chat.readConversation(own(), memberId),
      remote: (memberId, serverId) => joined.call(serverId, direct.conversation, { memberId }),
    },
    readDirectConversationPage: {
      local: ({ anchor, limit, memberId }) => chat.readConversationPage(own(), memberId, anchor, limit),
      remote: (request, serverId) => joined.call(serverId, direct.page, request),
    },
    sendDirectMessage: {
      local: (message) => people.sendDirectMessage(own(), message),
      remote: (message, serverId) => joined.call(serverId, direct.messages, message),
    },
    markDirectRead: {
      local: ({ memberId, throughSequence }) => chat.markRead(own(), memberId, throughSequence),
      remote: (mark, serverId) => joined.call(serverId, direct.read, mark),
    },
    setDirectTyping: {
      local: ({ memberId, typing }) => people.setDirectTyping(people.ownDevice, typing ? memberId : null),
      remote: ({ memberId, typing }, serverId) =>
        joined.tell(serverId, { type: 'team-direct-typing', recipientMemberId: memberId, typing }),
    },
  } satisfies Partial<GroupHandlers<IpcEndpoints['servers'], Page>>;
};
