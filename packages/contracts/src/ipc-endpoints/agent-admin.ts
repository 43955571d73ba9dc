import { request } from './endpoint.ts';

export const agentAdminEndpoints = {
  getAgentAdminSettings: request('scoped', 'any'),
  updateAgentAdminSettings: request('scoped', 'any'),
  getAgentHostSettings: request('scoped', 'any'),
  updateAgentHostSettings: request('scoped', 'any'),
  getAgentBackupModels: request('scoped', 'any'),
  updateAgentBackupModels: request('scoped', 'any'),
  getAgentTaskLimit: request('scoped', 'any'),
  updateAgentTaskLimit: request('scoped', 'any'),
} as const;
