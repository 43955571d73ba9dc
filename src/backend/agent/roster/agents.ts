import type { DatabaseCore } from '../../database/database-core.ts';
import { AgentAvatars } from './agent-avatars.ts';
import { AgentCopies } from './agent-copies.ts';
import type { AgentFolders } from './agent-folders.ts';
import { AgentStore } from './agent-store.ts';
import { AgentWorkspaces } from './agent-workspaces.ts';
import { ReviewedProfiles } from './reviewed-profiles.ts';

/** The agents of this computer, with their folders and pictures. */
export interface Agents {
  readonly store: AgentStore;
  readonly workspaces: AgentWorkspaces;
  readonly profiles: ReviewedProfiles;
  readonly avatars: AgentAvatars;
  readonly copies: AgentCopies;
  readonly folders: AgentFolders;
}

export const createAgents = (database: DatabaseCore, folders: AgentFolders): Agents => {
  const store = new AgentStore({ database, workspaceOf: folders.workspaceOf });
  const workspaces = new AgentWorkspaces({ agents: store, folders });
  const avatars = new AgentAvatars({ agents: store, folder: folders.avatars });
  return {
    store,
    workspaces,
    profiles: new ReviewedProfiles({ agents: store, database, workspaces }),
    avatars,
    copies: new AgentCopies({ agents: store, avatars, workspaces }),
    folders,
  };
};
