/*
 * Bare rows, all answered by this installation without a serverId.
 */
import { request } from './endpoint.ts';

export const customProvidersEndpoints = {
  list: request('plain', 'any'),
  save: request('plain', 'any'),
  delete: request('plain', 'any'),
  update: request('plain', 'any'),
} as const;
