/*
 * Reads or creates the routine feed through two 'plain' requests.
 */
import { request } from './endpoint.ts';

export const routineFeedEndpoints = {
  get: request('plain', 'any'),
  create: request('plain', 'any'),
} as const;
