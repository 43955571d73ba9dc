import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { Effect } from 'effect';
import { AgentAvatars } from '../../backend/agents/agent-avatars.ts';
import { type AgentFolders, agentFolders } from '../../backend/agents/agent-folders.ts';
import { AgentStore } from '../../backend/agents/agent-store.ts';
import { AgentWorkspaces } from '../../backend/agents/agent-workspaces.ts';
import { runCauseEffect } from '../../backend/effect-boundary.ts';
import type { Application } from '../application.ts';
import { agentPictures } from '../pages/agent-pictures.ts';

/** The agents of this computer, with their folders and pictures. */
export interface Agents {
  readonly store: AgentStore;
  readonly workspaces: AgentWorkspaces;
  readonly avatars: AgentAvatars;
  readonly folders: AgentFolders;
}

export const buildAgents = ({ folders: places, services }: Application): Agents => {
  const { database } = services;
  const folders = agentFolders(places);
  const store = new AgentStore({ database, workspaceOf: folders.workspaceOf });
  return {
    store,
    workspaces: new AgentWorkspaces({ agents: store, database, folders }),
    avatars: new AgentAvatars({ agents: store, folder: folders.avatars }),
    folders,
  };
};

export const registerAgents = ({ desktop, services }: Application): void => {
  const { avatars, workspaces } = services.agents;
  void runCauseEffect(Effect.andThen(workspaces.recover(), services.preferences.loadApprovals));
  void desktop.then(({ shell }) => shell.schemes.handle(schemeOrigin('avatar'), agentPictures(avatars)));
};
