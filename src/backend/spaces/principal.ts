import { ProjectSpaceError } from './project-space-error.ts';

export interface SpacePrincipal {
  readonly id: string;
  /** Of this server: only its owner makes, archives and fills spaces. */
  readonly isOwner: boolean;
}
/** Tells who somebody is now, whatever was true when a request began; null once they may do nothing here. */
export type SpaceCapability = () => SpacePrincipal | null;

/** The person at this computer. */
export const LOCAL_OWNER_ID = 'local-owner';
export const localCapability: SpaceCapability = () => ({ id: LOCAL_OWNER_ID, isOwner: true });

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
