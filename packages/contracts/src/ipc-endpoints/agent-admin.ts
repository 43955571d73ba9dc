/*
 * Pairs a read with an update for four kinds of agent settings. Each read takes an agent id
 * through parseAgentId, and each update answers through the same decoder as its read, so a page
 * can put the answer of an update in place of what it read before.
 */
import { parseAgentId } from '../agent-requests.ts';
import {
  decodeAgentBackupModelSettings,
  decodeAgentHostSettings,
  decodeAgentTaskLimitSettings,
  parseUpdateAgentBackupModels,
  parseUpdateAgentHostSettingsInput,
  parseUpdateAgentTaskLimit,
} from '../agents.ts';
import { decodeAgentAdminSettings, parseUpdateAgentAdminSettingsInput } from '../ipc-approvals.ts';
import { request } from './endpoint.ts';

/**
 * All rows are scoped: the page method takes the payload first and then an optional serverId.
 */
export const agentAdminEndpoints = {
  getAgentAdminSettings: request('scoped', 'any', { payload: parseAgentId, answer: decodeAgentAdminSettings }),
  updateAgentAdminSettings: request('scoped', 'any', {
    payload: parseUpdateAgentAdminSettingsInput,
    answer: decodeAgentAdminSettings,
  }),
  getAgentHostSettings: request('scoped', 'any', { payload: parseAgentId, answer: decodeAgentHostSettings }),
  updateAgentHostSettings: request('scoped', 'any', {
    payload: parseUpdateAgentHostSettingsInput,
    answer: decodeAgentHostSettings,
  }),
  getAgentBackupModels: request('scoped', 'any', { payload: parseAgentId, answer: decodeAgentBackupModelSettings }),
  updateAgentBackupModels: request('scoped', 'any', {
    payload: parseUpdateAgentBackupModels,
    answer: decodeAgentBackupModelSettings,
  }),
  getAgentTaskLimit: request('scoped', 'any', { payload: parseAgentId, answer: decodeAgentTaskLimitSettings }),
  updateAgentTaskLimit: request('scoped', 'any', { payload: parseUpdateAgentTaskLimit, answer: decodeAgentTaskLimitSettings }),
} as const;
