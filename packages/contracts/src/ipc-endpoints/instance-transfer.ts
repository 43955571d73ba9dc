/*
 * Covers moving an instance: 'summary' and 'choose' are 'query', the other steps 'scoped'.
 */
import { request } from './endpoint.ts';

export const instanceTransferEndpoints = {
  summary: request('query', 'any'),
  export: request('scoped', 'any'),
  choose: request('query', 'any'),
  apply: request('scoped', 'any'),
  discard: request('scoped', 'any'),
} as const;
