/** What each kind of chat offers. The composer and the menu of a message ask here, never for the kind itself. */
export type ConversationKind = 'agent' | 'channel' | 'friend' | 'group' | 'member';

export interface ConversationRights {
  readonly react: boolean;
  readonly reply: boolean;
  readonly copy: boolean;
  readonly pin: boolean;
  readonly sendToFriend: boolean;
  readonly handOff: boolean;
  readonly readAloud: boolean;
  readonly retryAnswer: boolean;
  readonly mentionPeople: boolean;
  readonly mentionAgents: boolean;
  readonly modelPicker: boolean;
  readonly skill: boolean;
  readonly sideQuestion: boolean;
  readonly voiceConversation: boolean;
  readonly voiceNote: boolean;
}

const base: ConversationRights = {
  react: true,
  reply: true,
  copy: true,
  pin: false,
  sendToFriend: true,
  handOff: true,
  readAloud: false,
  retryAnswer: false,
  mentionPeople: true,
  mentionAgents: true,
  modelPicker: false,
  skill: false,
  sideQuestion: false,
  voiceConversation: false,
  voiceNote: false,
};
const withAgents: ConversationRights = { ...base, pin: true, handOff: false, readAloud: true, retryAnswer: true };
const withFriends: ConversationRights = { ...base, voiceNote: true };

const RIGHTS: Readonly<Record<ConversationKind, ConversationRights>> = {
  agent: { ...withAgents, modelPicker: true, skill: true, sideQuestion: true, voiceConversation: true },
  channel: withAgents,
  friend: withFriends,
  group: withFriends,
  member: { ...withFriends, handOff: false, mentionAgents: false },
};
export const conversationRights = (kind: ConversationKind): ConversationRights => RIGHTS[kind];
