/*
 * Sends, lists, revokes and accepts project invites through 'plain' requests.
 */
import { request } from './endpoint.ts';

export const projectInvitesEndpoints = {
  send: request('plain', 'any'),
  list: request('plain', 'any'),
  revoke: request('plain', 'any'),
  accept: request('plain', 'any'),
} as const;
