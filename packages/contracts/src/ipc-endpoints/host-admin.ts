import { request } from './endpoint.ts';

export const hostAdminEndpoints = {
  updateIdentity: request('scoped', 'any'),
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
  getAgentAccess: request('query', 'any'),
  saveAgentAccess: request('scoped', 'any'),
  getTimezone: request('query', 'any'),
  setTimezone: request('scoped', 'any'),
} as const;
