import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { Effect } from 'effect';
import { agentFolders } from '../../backend/agent/roster/agent-folders.ts';
import { type Agents, createAgents } from '../../backend/agent/roster/agents.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import type { Application, Builders } from '../application.ts';
import { agentPictures } from '../pages/agent-pictures.ts';

declare module '../application.ts' {
  interface Services {
    readonly agents: Agents;
  }
}

export const builders = {
  agents: ({ folders, services }) => createAgents(services.database, agentFolders(folders)),
} satisfies Builders;

export const register = ({ desktop, services }: Application): void => {
  const { avatars, workspaces } = services.agents;
  void runCauseEffect(Effect.andThen(workspaces.recover(), services.preferences.loadApprovals));
  void desktop.then(({ shell }) => shell.schemes.handle(schemeOrigin('avatar'), agentPictures(avatars)));
};
