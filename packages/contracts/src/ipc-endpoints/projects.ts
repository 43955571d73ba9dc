/*
 * Covers projects, their files with history, and who is present in them. Listing the projects is
 * 'query'; every other request is 'scoped', reads such as 'tree' and 'history' included. The event
 * names no decoder.
 */
import { event, request } from './endpoint.ts';

export const projectsEndpoints = {
  list: request('query', 'any'),
  create: request('scoped', 'any'),
  update: request('scoped', 'any'),
  tree: request('scoped', 'any'),
  read: request('scoped', 'any'),
  write: request('scoped', 'any'),
  history: request('scoped', 'any'),
  restore: request('scoped', 'any'),
  events: request('scoped', 'any'),
  presence: request('scoped', 'any'),
  presenceSet: request('scoped', 'any'),
  folders: request('scoped', 'any'),
  members: request('scoped', 'any'),
  changed: event('any'),
} as const;
