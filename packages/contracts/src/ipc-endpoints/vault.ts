/*
 * Keeps vault entries here and on a host. The local calls are 'plain'; of the host calls, hostList
 * and hostReset are 'query' and the others 'scoped'. Both sets share one event.
 */
import { event, request } from './endpoint.ts';

export const vaultEndpoints = {
  list: request('plain', 'any'),
  save: request('plain', 'any'),
  delete: request('plain', 'any'),
  reveal: request('plain', 'any'),
  copy: request('plain', 'any'),
  reset: request('plain', 'any'),
  importCsv: request('plain', 'any'),
  hostList: request('query', 'any'),
  hostSave: request('scoped', 'any'),
  hostDelete: request('scoped', 'any'),
  hostReveal: request('scoped', 'any'),
  hostCopy: request('scoped', 'any'),
  hostReset: request('query', 'any'),
  changed: event('any'),
} as const;
