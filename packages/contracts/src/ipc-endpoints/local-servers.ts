import { request } from './endpoint.ts';

export const localServersEndpoints = {
  create: request('plain', 'any'),
  restart: request('plain', 'any'),
  delete: request('plain', 'any'),
} as const;
