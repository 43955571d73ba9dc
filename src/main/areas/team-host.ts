import type { Builders } from '../application.ts';
import { nobody, type TeamDoorkeeper } from '../team-api/callers.ts';

declare module '../application.ts' {
  interface Services {
    readonly teamDoorkeeper: TeamDoorkeeper;
  }
}

export const builders = {
  // TODO(team-host): the members of the team, and the server that takes their requests.
  teamDoorkeeper: () => nobody,
} satisfies Builders;
