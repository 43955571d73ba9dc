import { decodeAgentAccessSnapshot, parseAgentAccessChange } from '../../agent-access.ts';
import { decodeHiddenAgents } from '../../agent-requests.ts';
import {
  decodeAgentBackupModelSettings,
  decodeAgentHostSettings,
  decodeAgentTaskLimitSettings,
  parseSetAgentHiddenInput,
  parseUpdateAgentBackupModels,
  parseUpdateAgentHostSettingsInput,
  parseUpdateAgentTaskLimit,
} from '../../agents.ts';
import type { Decoder } from '../../decoder-kit.ts';
import { decodeAgentAdminSettings, parseUpdateAgentAdminSettingsInput } from '../../ipc-approvals.ts';
import { agentReference, noFields } from './bodies.ts';
import { admins, family, from, members, post } from './route.ts';

/** Settings of one agent that act on the computer on which it runs. */
const settingsOf = <Settings, Change>(path: string, capability: string, answer: Decoder<Settings>, change: Decoder<Change>) =>
  family(
    { base: `/v1/admin/agents/${path}`, capability, unsupported: 'error.team.agentSettingsUnsupported', space: true },
    { settings: post(admins, { request: agentReference, answer }), update: post(admins, { request: change, answer }) },
  );

export const agentAdminRoutes = settingsOf(
  'permissions',
  'agent-admin-v1',
  decodeAgentAdminSettings,
  parseUpdateAgentAdminSettingsInput,
);
export const agentApprovalModesRoutes = settingsOf(
  'approval-modes',
  'agent-approval-modes-v1',
  decodeAgentAdminSettings,
  parseUpdateAgentAdminSettingsInput,
);
export const agentHostSettingsRoutes = settingsOf(
  'host-settings',
  'agent-host-settings-v1',
  decodeAgentHostSettings,
  parseUpdateAgentHostSettingsInput,
);
export const agentBackupModelsRoutes = settingsOf(
  'backup-models',
  'agent-backup-models-v1',
  decodeAgentBackupModelSettings,
  parseUpdateAgentBackupModels,
);
export const agentTaskLimitRoutes = settingsOf(
  'task-limit',
  'agent-task-limit-v1',
  decodeAgentTaskLimitSettings,
  parseUpdateAgentTaskLimit,
);

/** How far each member may use each agent. */
export const agentAccessRoutes = family(
  { base: '/v1/agent-access', capability: 'agent-access-v1', unsupported: 'error.team.agentAccessUnsupported', space: true },
  {
    read: post(members, { request: noFields, answer: decodeAgentAccessSnapshot }),
    set: post(admins, { request: parseAgentAccessChange, answer: decodeAgentAccessSnapshot }),
  },
);

export const agentHiddenRoutes = family(
  { base: '/v1/hidden-agents', capability: 'agent-hidden-v1', unsupported: 'error.team.agentHideUnsupported', space: true },
  {
    read: post(members, { request: noFields, answer: decodeHiddenAgents }),
    set: post(from('admin', 'error.team.membersCannotHideAgents'), {
      request: parseSetAgentHiddenInput,
      answer: decodeHiddenAgents,
    }),
  },
);
