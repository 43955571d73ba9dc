/*
 * Measures and frees storage. The machine reads are 'query', file work is 'scoped', and
 * clearOldRuntimes alone is 'plain'.
 */
import { request } from './endpoint.ts';

export const storageEndpoints = {
  getDisk: request('query', 'any'),
  getMachineMetrics: request('query', 'any'),
  usage: request('scoped', 'any'),
  deleteFile: request('scoped', 'any'),
  clear: request('scoped', 'any'),
  clearOldRuntimes: request('plain', 'any'),
} as const;
