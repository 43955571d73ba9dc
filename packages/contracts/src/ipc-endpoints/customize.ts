/*
 * Rows from state to updateRow name a server, while this installation answers the tools rows. As a
 * query, state has no payload; the other server rows carry one. The changed event is bare and has
 * no reread request.
 */
import { event, request } from './endpoint.ts';

export const customizeEndpoints = {
  state: request('query', 'any'),
  generate: request('scoped', 'any'),
  preview: request('scoped', 'any'),
  apply: request('scoped', 'any'),
  undo: request('scoped', 'any'),
  reset: request('scoped', 'any'),
  restore: request('scoped', 'any'),
  history: request('scoped', 'any'),
  queryRows: request('scoped', 'any'),
  createRow: request('scoped', 'any'),
  updateRow: request('scoped', 'any'),
  toolsList: request('plain', 'any'),
  toolsPublish: request('plain', 'any'),
  toolsUnpublish: request('plain', 'any'),
  toolsAdd: request('plain', 'any'),
  toolsImport: request('plain', 'any'),
  toolsExport: request('plain', 'any'),
  changed: event('any'),
} as const;
