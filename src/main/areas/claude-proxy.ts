import { type ClaudeRoutes, directClaudeRoutes } from '../../backend/neighbours/claude-routes.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly claudeRoutes: ClaudeRoutes;
  }
}

export const builders = {
  // TODO(claude-proxy): protected routes, the admission of sends over them, and the deliveries whose admission was revoked.
  claudeRoutes: () => directClaudeRoutes,
} satisfies Builders;
