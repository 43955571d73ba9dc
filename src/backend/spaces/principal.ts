import { type Caller, localCaller } from '../core/caller.ts';
import { ProjectSpaceError } from './project-space-error.ts';

export interface SpacePrincipal {
  readonly id: string;
  /** Of this server: only its owner makes, archives and fills spaces. */
  readonly isOwner: boolean;
}
/** Tells who somebody is now, whatever was true when a request began; null once they may do nothing here. */
export type SpaceCapability = () => SpacePrincipal | null;

export const capabilityOf =
  ({ id, role }: Caller): SpaceCapability =>
  () => {
    const current = role();
    return current === null ? null : { id, isOwner: current === 'owner' };
  };
export const localCapability: SpaceCapability = capabilityOf(localCaller);

export const requirePrincipal = (capability: SpaceCapability): SpacePrincipal => {
  const principal = capability();
  if (principal === null) throw new ProjectSpaceError('permission_denied');
  return principal;
};

export const requireOwner = (capability: SpaceCapability): SpacePrincipal => {
  const principal = requirePrincipal(capability);
  if (!principal.isOwner) throw new ProjectSpaceError('permission_denied');
  return principal;
};
