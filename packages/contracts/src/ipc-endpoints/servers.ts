/*
 * Covers the joined servers and what is reached through them: the list and its selection, joining,
 * members, presence and direct messages. List and joining calls are 'plain', the direct message
 * calls are 'implicit', and member and invite administration is 'query' or 'scoped'. Requests
 * bring the first state, and the events at the end carry later changes, each decoded by its own
 * rule except addDirectPhase.
 */
import {
  decodeDirectConversation,
  decodeDirectConversationPage,
  decodeDirectConversationReadState,
  decodeDirectMessage,
  decodeDirectThreads,
  parseDirectTyping,
  parseMarkDirectRead,
  parseReadDirectConversationPage,
  parseSendDirectMessage,
} from '../direct-messages.ts';
import { decodeInvitation, decodeInviteUrl, decodePendingInvite } from '../server-joining.ts';
import {
  decodeCancelledSelection,
  decodeCommitServerSelection,
  decodePrepareServerSelection,
  decodeSelectionIntent,
  decodeSelectionWish,
  decodeServerId,
} from '../server-selection.ts';
import { decodeServer, decodeServers } from '../servers.ts';
import { decodeScopedDirectMessage, decodeScopedDirectTyping, decodeScopedTeamPresence } from '../team-events.ts';
import { decodeInvitePreview } from '../team-invitations.ts';
import { decodeTeamPresenceSnapshot, parseMemberId, parseTyping } from '../team-members.ts';
import { decodeNothing, event, request } from './endpoint.ts';

/**
 * Selecting can be done in one call or in steps: prepareSelectionIntent takes a wish, then
 * commitSelectionIntent or cancelSelectionIntent settles it. Cancelling answers with the server
 * list, just as 'select' does. getPresence and getPresenceFor have the same decoders and differ
 * only in mode, 'implicit' against 'query', so a change of the snapshot touches both. The 'event'
 * entry names 'list' and shares its decoder; keep the two together. previewInvite and join accept
 * the same invitation payload, so one that was previewed can be passed on to join as it is.
 */
export const serversEndpoints = {
  list: request('plain', 'any', { payload: decodeNothing, answer: decodeServers }),
  select: request('plain', 'any', { payload: decodeServerId, answer: decodeServers }),
  prepareSelectionIntent: request('plain', 'any', { payload: decodeSelectionWish, answer: decodePrepareServerSelection }),
  commitSelectionIntent: request('plain', 'any', { payload: decodeSelectionIntent, answer: decodeCommitServerSelection }),
  cancelSelectionIntent: request('plain', 'any', { payload: decodeCancelledSelection, answer: decodeServers }),
  reorder: request('plain', 'any'),
  setMuted: request('plain', 'any'),
  setNotificationLevel: request('plain', 'any'),
  join: request('plain', 'any', { payload: decodeInvitation, answer: decodeServer }),
  addDirect: request('plain', 'any'),
  previewInvite: request('plain', 'any', { payload: decodeInvitation, answer: decodeInvitePreview }),
  takePendingInvite: request('plain', 'any', { payload: decodeNothing, answer: decodePendingInvite }),
  login: request('plain', 'any'),
  retryConnection: request('plain', 'any'),
  remove: request('plain', 'any'),
  refreshIdentity: request('plain', 'any'),
  getPresence: request('implicit', 'any', { payload: decodeNothing, answer: decodeTeamPresenceSnapshot }),
  getPresenceFor: request('query', 'any', { payload: decodeNothing, answer: decodeTeamPresenceSnapshot }),
  listMembers: request('query', 'any'),
  updateMember: request('scoped', 'any'),
  removeMember: request('scoped', 'any'),
  listInvites: request('query', 'any'),
  revokeInvite: request('scoped', 'any'),
  createInvite: request('scoped', 'any'),
  setTyping: request('implicit', 'any', { payload: parseTyping, answer: decodeNothing }),
  listDirectThreads: request('implicit', 'any', { payload: decodeNothing, answer: decodeDirectThreads }),
  readDirectConversation: request('implicit', 'any', { payload: parseMemberId, answer: decodeDirectConversation }),
  readDirectConversationPage: request('implicit', 'any', {
    payload: parseReadDirectConversationPage,
    answer: decodeDirectConversationPage,
  }),
  sendDirectMessage: request('implicit', 'any', { payload: parseSendDirectMessage, answer: decodeDirectMessage }),
  markDirectRead: request('implicit', 'any', { payload: parseMarkDirectRead, answer: decodeDirectConversationReadState }),
  setDirectTyping: request('implicit', 'any', { payload: parseDirectTyping, answer: decodeNothing }),
  event: event('any', decodeServers, 'list'),
  invite: event('main', decodeInviteUrl),
  addDirectPhase: event('any'),
  scopedPresence: event('any', decodeScopedTeamPresence),
  scopedDirectMessage: event('any', decodeScopedDirectMessage),
  scopedDirectTyping: event('any', decodeScopedDirectTyping),
} as const;
