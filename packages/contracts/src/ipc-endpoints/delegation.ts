/*
 * Reads a delegation tree or stops a delegation on a named server; stopping returns no new tree.
 */
import { decodeDelegationTree, parseGetDelegationTree, parseStopDelegation } from '../message-requests.ts';
import { decodeNothing, request } from './endpoint.ts';

export const delegationEndpoints = {
  getDelegationTree: request('scoped', 'any', { payload: parseGetDelegationTree, answer: decodeDelegationTree }),
  stopDelegation: request('scoped', 'any', { payload: parseStopDelegation, answer: decodeNothing }),
} as const;
