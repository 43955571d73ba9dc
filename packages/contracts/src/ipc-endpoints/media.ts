/*
 * Groups the media key, its check and the spending settings as 'plain' requests open to 'any',
 * with no decoders and no event.
 */
import { request } from './endpoint.ts';

export const mediaEndpoints = {
  status: request('plain', 'any'),
  setKey: request('plain', 'any'),
  clearKey: request('plain', 'any'),
  check: request('plain', 'any'),
  spendSettings: request('plain', 'any'),
  setSpendSettings: request('plain', 'any'),
  spendSummary: request('plain', 'any'),
  setAgentAsk: request('plain', 'any'),
} as const;
