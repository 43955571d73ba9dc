import { request } from './endpoint.ts';

export const projectSpacesEndpoints = {
  snapshot: request('query', 'any'),
  show: request('scoped', 'any'),
  create: request('scoped', 'any'),
  rename: request('scoped', 'any'),
  order: request('scoped', 'any'),
  archive: request('scoped', 'any'),
  restore: request('scoped', 'any'),
  ownership: request('query', 'any'),
  archiveImpact: request('scoped', 'any'),
  moveResource: request('scoped', 'any'),
} as const;
