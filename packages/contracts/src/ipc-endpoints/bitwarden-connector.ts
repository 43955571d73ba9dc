/*
 * Bare rows in two sets: this installation answers the first three, the host rows name a server.
 */
import { event, request } from './endpoint.ts';

export const bitwardenConnectorEndpoints = {
  status: request('plain', 'any'),
  connect: request('plain', 'any'),
  disconnect: request('plain', 'any'),
  hostStatus: request('query', 'any'),
  hostConnect: request('scoped', 'any'),
  hostDisconnect: request('query', 'any'),
  changed: event('any'),
} as const;
