import { join } from 'node:path';
import type { TevuDatabase } from '../database/tevu-database.ts';
import { temporaryDatabase } from '../database/temporary-database.ts';
import { AgentAvatars } from './agent-avatars.ts';
import { type AgentFolders, agentFolders } from './agent-folders.ts';
import { AgentStore } from './agent-store.ts';
import { AgentWorkspaces } from './agent-workspaces.ts';

export interface TemporaryAgents {
  readonly database: TevuDatabase;
  readonly folders: AgentFolders;
  readonly agents: AgentStore;
  readonly workspaces: AgentWorkspaces;
  readonly avatars: AgentAvatars;
  /** The same data with nothing in memory, as after a restart. */
  readonly restarted: () => TemporaryAgents;
}

export const openAgents = (database: TevuDatabase): TemporaryAgents => {
  const userData = database.userDataPath;
  const folders = agentFolders({ userData, home: join(userData, 'Tevu') });
  const agents = new AgentStore({ database, workspaceOf: folders.workspaceOf });
  return {
    database,
    folders,
    agents,
    workspaces: new AgentWorkspaces({ agents, database, folders }),
    avatars: new AgentAvatars({ agents, folder: folders.avatars }),
    restarted: () => openAgents(database),
  };
};

/** Agents over a new database, for one test. */
export const temporaryAgents = (): TemporaryAgents => openAgents(temporaryDatabase());

export const face = { avatarSeed: 'fox', avatarHue: 30 } as const;
