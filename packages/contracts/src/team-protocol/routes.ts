/** The requests that a team's host answers: one file for each subject. Keep the lines in the order of the alphabet. */
import {
  agentAccessRoutes,
  agentAdminRoutes,
  agentApprovalModesRoutes,
  agentBackupModelsRoutes,
  agentHiddenRoutes,
  agentHostSettingsRoutes,
  agentTaskLimitRoutes,
} from './routes/agent-administration.ts';
import {
  agentRoutes,
  agentsRoutes,
  conversationRoutes,
  profileRoutes,
  queueRoutes,
  sidebarLayoutRoutes,
} from './routes/agents.ts';
import { respondRoutes } from './routes/attention.ts';
import {
  contextResetRoutes,
  conversationFileSearchRoutes,
  messageReceiptsRoutes,
  messagesRoutes,
  sideQuestionRoutes,
} from './routes/chats.ts';
import { directRoutes } from './routes/direct.ts';
import { attachmentsRoutes, filesRoutes, workspaceDirectoryRoutes } from './routes/files.ts';
import { projectSpacesRoutes } from './routes/project-spaces.ts';
import type { TeamRoute } from './routes/route.ts';
import { authRoutes, hostAdminRoutes, hostRoutes, joinRoutes, teamRoutes } from './routes/team.ts';

export const TEAM_API_ROUTES = {
  agent: agentRoutes,
  agentAccess: agentAccessRoutes,
  agentAdmin: agentAdminRoutes,
  agentApprovalModes: agentApprovalModesRoutes,
  agentBackupModels: agentBackupModelsRoutes,
  agentHidden: agentHiddenRoutes,
  agentHostSettings: agentHostSettingsRoutes,
  agents: agentsRoutes,
  agentTaskLimit: agentTaskLimitRoutes,
  attachments: attachmentsRoutes,
  auth: authRoutes,
  contextReset: contextResetRoutes,
  conversation: conversationRoutes,
  conversationFileSearch: conversationFileSearchRoutes,
  direct: directRoutes,
  files: filesRoutes,
  host: hostRoutes,
  hostAdmin: hostAdminRoutes,
  join: joinRoutes,
  messageReceipts: messageReceiptsRoutes,
  messages: messagesRoutes,
  profile: profileRoutes,
  projectSpaces: projectSpacesRoutes,
  queue: queueRoutes,
  respond: respondRoutes,
  sideQuestion: sideQuestionRoutes,
  sidebarLayout: sidebarLayoutRoutes,
  team: teamRoutes,
  workspaceDirectory: workspaceDirectoryRoutes,
} as const;

export type TeamApiRoutes = typeof TEAM_API_ROUTES;
export type TeamApiGroup = keyof TeamApiRoutes;

export interface RouteMatch {
  readonly group: TeamApiGroup;
  readonly key: string;
  readonly route: TeamRoute;
  /** What stands in the address for the names in braces. */
  readonly parameters: Readonly<Record<string, string>>;
}

interface Listed extends Omit<RouteMatch, 'parameters'> {
  readonly segments: readonly string[];
}
const nameOf = (segment: string): string | null => (segment.startsWith('{') ? segment.slice(1, -1) : null);
const listed: readonly Listed[] = Object.entries(TEAM_API_ROUTES)
  .flatMap(([group, rows]) =>
    Object.entries(rows).map(([key, route]) => ({
      group: group as TeamApiGroup,
      key,
      route: route as TeamRoute,
      segments: (route as TeamRoute).path.split('/'),
    })),
  )
  // A fixed segment wins over a name: the further right the first name stands, the earlier the row is tried.
  .sort((one, other) => firstName(other.segments) - firstName(one.segments));
function firstName(segments: readonly string[]): number {
  const index = segments.findIndex((segment) => nameOf(segment) !== null);
  return index < 0 ? segments.length : index;
}
const bySize = new Map<string, Listed[]>();
for (const row of listed) {
  const size = `${row.route.method} ${row.segments.length}`;
  bySize.set(size, [...(bySize.get(size) ?? []), row]);
}

const decoded = (segment: string): string | null => {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
};

const parametersOf = (pattern: readonly string[], segments: readonly string[]): Record<string, string> | null => {
  const parameters: Record<string, string> = {};
  for (const [index, expected] of pattern.entries()) {
    const segment = segments[index]!;
    const name = nameOf(expected);
    if (name === null) {
      if (segment !== expected) return null;
      continue;
    }
    const value = decoded(segment);
    if (!value) return null;
    parameters[name] = value;
  }
  return parameters;
};

/** The row that a request belongs to. `path` has no query. */
export const matchRoute = (method: string, path: string): RouteMatch | null => {
  const segments = path.split('/');
  for (const { segments: pattern, ...row } of bySize.get(`${method} ${segments.length}`) ?? []) {
    const parameters = parametersOf(pattern, segments);
    if (parameters !== null) return { ...row, parameters };
  }
  return null;
};
