import { type AgentToolPorts, agentTools } from './agent-tools.ts';
import { type HistoryPorts, historyTools } from './history-tools.ts';
import { type PersonToolPorts, personTools } from './person-tools.ts';
import { type TeamworkPorts, teamworkTools } from './teamwork-tools.ts';
import { TevuToolRouter, type ToolRouterOptions } from './tool-router.ts';
import { type VisualToolPorts, visualTools } from './visual-tools.ts';

export interface ToolPorts {
  readonly attention: AgentToolPorts['attention'] & PersonToolPorts['attention'] & ToolRouterOptions['attention'];
  readonly runningToolScope: ToolRouterOptions['runningToolScope'];
  readonly agents: Omit<AgentToolPorts, 'attention'>;
  readonly person: Omit<PersonToolPorts, 'attention'>;
  readonly teamwork: Omit<TeamworkPorts, 'teammates'>;
  readonly history: HistoryPorts;
  readonly visuals: VisualToolPorts;
}

/** The tools of every service that is there. A new family is one more line. */
export const createTools = ({
  attention,
  runningToolScope,
  agents,
  person,
  teamwork,
  history,
  visuals,
}: ToolPorts): TevuToolRouter =>
  new TevuToolRouter({
    attention,
    runningToolScope,
    handlers: {
      ...personTools({ attention, ...person }),
      ...teamworkTools({ ...teamwork, teammates: agents.teammates }),
      ...historyTools(history),
      ...visualTools(visuals),
      ...agentTools({ attention, ...agents }),
    },
  });
