import { Effect } from 'effect';
import { capabilityOf } from '../../../backend/spaces/principal.ts';
import type { SpaceAdministration } from '../../../backend/spaces/space-administration.ts';
import type { GroupRouteHandlers } from '../team-api.ts';

/** `changed` is called after every change of the spaces themselves. */
export const projectSpaceRoutes = (
  administration: SpaceAdministration,
  changed: () => void,
): GroupRouteHandlers<'projectSpaces'> => {
  const told = <Value>(value: Value): Value => {
    changed();
    return value;
  };
  return {
    snapshot: (caller) => administration.snapshot(capabilityOf(caller), (agentId) => !caller.hiddenAgentIds.has(agentId)),
    ownership: (caller) => administration.ownership(capabilityOf(caller)),
    order: (request, caller) => administration.order(capabilityOf(caller), request),
    create: (request, caller) => told(administration.create(capabilityOf(caller), request)),
    rename: (request, caller) => told(administration.rename(capabilityOf(caller), request)),
    archiveImpact: ({ spaceId }, caller) => administration.archiveImpact(capabilityOf(caller), spaceId),
    archive: (request, caller) => Effect.map(administration.archive(capabilityOf(caller), request), told),
    restore: (request, caller) => told(administration.restore(capabilityOf(caller), request)),
    moveResource: (request, caller) => told(administration.moveResource(capabilityOf(caller), request)),
  };
};
