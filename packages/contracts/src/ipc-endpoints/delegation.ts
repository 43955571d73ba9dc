import { request } from './endpoint.ts';

export const delegationEndpoints = {
  getDelegationTree: request('scoped', 'any'),
  stopDelegation: request('scoped', 'any'),
} as const;
