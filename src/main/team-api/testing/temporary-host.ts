import type { TeamInviteRequest } from '@tevu/contracts/team-invitations';
import { onTestFinished } from 'vitest';
import { face } from '../../../backend/agent/roster/testing/temporary-agents.ts';
import { runCauseEffect } from '../../../backend/core/effect-boundary.ts';
import { registerAreas } from '../../services.ts';
import { freshApplication } from '../../testing/fresh-application.ts';
import { TeamClient } from './team-client.ts';

/** A whole installation without windows that hosts a team. */
export const temporaryHost = async () => {
  const application = await freshApplication();
  registerAreas(application);
  onTestFinished(() => application.teardown.runAll());
  const { agents, teamHost, teamStore } = application.services;
  await runCauseEffect(application.services.agentAccess.load());
  await teamHost.open();
  await teamHost.configure({ serverName: 'Ann’s server' });
  const status = await teamHost.start();
  const apiUrl = status.apiUrl!;

  const join = async (username: string, program = new TeamClient(apiUrl), role: TeamInviteRequest['role'] = 'member') => {
    const { inviteUrl } = await teamHost.createInvite({ role });
    return program.join(inviteUrl, username);
  };
  return {
    application,
    apiUrl,
    join,
    team: teamStore,
    createAgent: (name: string) => runCauseEffect(agents.workspaces.create({ name, ...face })),
  };
};
