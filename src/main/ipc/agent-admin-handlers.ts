import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { Page } from '@tevu/shell/page';
import { createAgentAdminSettings } from '../../backend/agent/roster/settings/agent-admin-settings.ts';
import { createAgentHostSettings } from '../../backend/agent/roster/settings/agent-host-settings.ts';
import type { Application } from '../application.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches } from './space-branches.ts';

/** Settings of one agent that act on the computer on which it runs. */
export const agentAdminHandlers = ({ services }: Application): GroupHandlers<IpcEndpoints['agentAdmin'], Page> => {
  const { agentService: agents, preferences, shownSpaces } = services;
  const { ofAgent } = spaceBranches(shownSpaces);
  const admin = createAgentAdminSettings({ agents, approvalAutomation: preferences.approvalAutomation });
  const host = createAgentHostSettings({ agents, ...preferences });
  return {
    getAgentAdminSettings: ofAgent((agentId) => admin.read(agentId)),
    updateAgentAdminSettings: ofAgent((change) => admin.update(change)),
    getAgentHostSettings: ofAgent((agentId) => host.read(agentId)),
    updateAgentHostSettings: ofAgent((change) => host.update(change)),
    getAgentBackupModels: ofAgent((agentId) => host.readBackupModels(agentId)),
    updateAgentBackupModels: ofAgent((change) => host.updateBackupModels(change)),
    getAgentTaskLimit: ofAgent((agentId) => host.readTaskLimit(agentId)),
    updateAgentTaskLimit: ofAgent((change) => host.updateTaskLimit(change)),
  };
};
