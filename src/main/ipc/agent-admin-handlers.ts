import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { Page } from '@tevu/shell/page';
import type { Application } from '../application.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches } from './space-branches.ts';

/** Settings of one agent that act on the computer on which it runs. */
export const agentAdminHandlers = ({ services }: Application): GroupHandlers<IpcEndpoints['agentAdmin'], Page> => {
  const { agentSettings, shownSpaces } = services;
  const { admin, host } = agentSettings;
  const { ofAgent } = spaceBranches(shownSpaces);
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
