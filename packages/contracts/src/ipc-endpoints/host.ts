/*
 * Describes the calls that run a host: its life cycle, identity, members, invites, sessions, key
 * and network route. Every request is 'plain'. Most name a payload decoder and an answer decoder,
 * with decodeNothing standing on whichever side carries no value; the key and route entries name
 * neither.
 */
import { decodeHostStatus, parseHostConfig, parseHostIdentity } from '../host-status.ts';
import {
  decodeCreatedInvite,
  decodeTeamInvites,
  decodeTeamSessions,
  parseCreateTeamInvite,
  parseInviteId,
  parseSessionId,
} from '../team-invitations.ts';
import {
  decodeTeamMember,
  decodeTeamMembers,
  decodeTeamPresenceSnapshot,
  parseMemberId,
  parseUpdateTeamMember,
} from '../team-members.ts';
import { decodeNothing, event, request } from './endpoint.ts';

/**
 * The reads and steps of the life cycle share decodeHostStatus, so a caller handles one shape
 * whether it asked, configured, started or stopped. The event uses that decoder too and names
 * 'getStatus' as a string: rename that entry and the string must follow, and a change of its
 * answer must reach the event.
 */
export const hostEndpoints = {
  getStatus: request('plain', 'any', { payload: decodeNothing, answer: decodeHostStatus }),
  configure: request('plain', 'any', { payload: parseHostConfig, answer: decodeHostStatus }),
  updateIdentity: request('plain', 'any', { payload: parseHostIdentity, answer: decodeHostStatus }),
  start: request('plain', 'any', { payload: decodeNothing, answer: decodeHostStatus }),
  stop: request('plain', 'any', { payload: decodeNothing, answer: decodeHostStatus }),
  getPresence: request('plain', 'any', { payload: decodeNothing, answer: decodeTeamPresenceSnapshot }),
  listMembers: request('plain', 'any', { payload: decodeNothing, answer: decodeTeamMembers }),
  updateMember: request('plain', 'any', { payload: parseUpdateTeamMember, answer: decodeTeamMember }),
  removeMember: request('plain', 'any', { payload: parseMemberId, answer: decodeNothing }),
  listInvites: request('plain', 'any', { payload: decodeNothing, answer: decodeTeamInvites }),
  createInvite: request('plain', 'any', { payload: parseCreateTeamInvite, answer: decodeCreatedInvite }),
  revokeInvite: request('plain', 'any', { payload: parseInviteId, answer: decodeNothing }),
  listSessions: request('plain', 'any', { payload: decodeNothing, answer: decodeTeamSessions }),
  revokeSession: request('plain', 'any', { payload: parseSessionId, answer: decodeNothing }),
  rotateKey: request('plain', 'any'),
  getNetworkRoute: request('plain', 'any'),
  setNetworkRoute: request('plain', 'any'),
  event: event('any', decodeHostStatus, 'getStatus'),
} as const;
