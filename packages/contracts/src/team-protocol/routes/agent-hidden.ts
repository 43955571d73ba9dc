import { decodeHiddenAgents } from '../../agent-requests.ts';
import { parseSetAgentHiddenInput } from '../../agents.ts';
import { noFields } from './bodies.ts';
import { family, from, members, post } from './route.ts';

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
