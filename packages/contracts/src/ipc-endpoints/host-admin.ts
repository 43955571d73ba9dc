/*
 * Gathers the settings that are read and changed on one host. Each getter is 'query' and each
 * setter 'scoped', so a new setting needs a pair of entries. Only the identity and agent access
 * entries name decoders.
 */
import { decodeAgentAccessSnapshot, parseAgentAccessChange } from '../agent-access.ts';
import { parseHostIdentity } from '../host-status.ts';
import { decodeServer } from '../servers.ts';
import { decodeNothing, request } from './endpoint.ts';

/**
 * A save of agent access is answered with the same snapshot shape that the read gives, so a caller
 * can take the answer as its new state without a second read.
 */
export const hostAdminEndpoints = {
  updateIdentity: request('scoped', 'any', { payload: parseHostIdentity, answer: decodeServer }),
  getAgentMemoryLimit: request('query', 'any'),
  setAgentMemoryLimit: request('scoped', 'any'),
  getMachineAlerts: request('query', 'any'),
  setMachineAlerts: request('scoped', 'any'),
  getPromptCacheTtl: request('query', 'any'),
  setPromptCacheTtl: request('scoped', 'any'),
  getCacheExpiryCompaction: request('query', 'any'),
  setCacheExpiryCompaction: request('scoped', 'any'),
  getMemoryReview: request('query', 'any'),
  setMemoryReview: request('scoped', 'any'),
  getAgentAccess: request('query', 'any', { payload: decodeNothing, answer: decodeAgentAccessSnapshot }),
  saveAgentAccess: request('scoped', 'any', { payload: parseAgentAccessChange, answer: decodeAgentAccessSnapshot }),
  getTimezone: request('query', 'any'),
  setTimezone: request('scoped', 'any'),
} as const;
