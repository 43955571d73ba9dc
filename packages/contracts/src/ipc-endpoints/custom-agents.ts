import { request } from './endpoint.ts';

export const customAgentsEndpoints = {
  list: request('plain', 'any'),
  usage: request('plain', 'any'),
  save: request('plain', 'any'),
  delete: request('plain', 'any'),
  check: request('plain', 'any'),
} as const;
