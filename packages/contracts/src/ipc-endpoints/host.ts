import { event, request } from './endpoint.ts';

export const hostEndpoints = {
  getStatus: request('plain', 'any'),
  configure: request('plain', 'any'),
  updateIdentity: request('plain', 'any'),
  start: request('plain', 'any'),
  stop: request('plain', 'any'),
  getPresence: request('plain', 'any'),
  listMembers: request('plain', 'any'),
  updateMember: request('plain', 'any'),
  removeMember: request('plain', 'any'),
  listInvites: request('plain', 'any'),
  createInvite: request('plain', 'any'),
  revokeInvite: request('plain', 'any'),
  listSessions: request('plain', 'any'),
  revokeSession: request('plain', 'any'),
  rotateKey: request('plain', 'any'),
  getNetworkRoute: request('plain', 'any'),
  setNetworkRoute: request('plain', 'any'),
  event: event('any'),
} as const;
