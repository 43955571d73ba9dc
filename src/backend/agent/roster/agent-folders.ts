import { join } from 'node:path';
import { matching, type Predicate } from '@tevu/contracts/decoder-kit';

/** Where agents keep files. */
export interface AgentFolders {
  /** Holds a folder for each agent, which the person opens too. */
  readonly workspaces: string;
  readonly workspaceOf: (agentId: string) => string;
  /** Where older builds had them. */
  readonly olderWorkspaces: string;
  /** Every agent may write here. */
  readonly shared: string;
  readonly downloads: string;
  /** Uploaded pictures, a folder for each agent. */
  readonly avatars: string;
  /** Marks of agents whose folders may have to go. */
  readonly unsettled: string;
}

/** `home` is the `Tevu` folder that the person sees, `userData` the application's own. */
export const agentFolders = ({ home, userData }: { readonly home: string; readonly userData: string }): AgentFolders => {
  const workspaces = join(home, 'Agents');
  return {
    workspaces,
    workspaceOf: (agentId) => join(workspaces, agentId),
    olderWorkspaces: join(home, 'Bots'),
    shared: join(home, 'Shared'),
    downloads: join(home, 'Downloads'),
    avatars: join(userData, 'avatars', 'agents'),
    unsettled: join(userData, 'unsettled-agents'),
  };
};

/** Ids that this application made, older ones included. Only they name folders: any other text could lead anywhere. */
export const isGeneratedAgentId: Predicate<string> = matching(/^(?:agent|bot)-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/).is;
