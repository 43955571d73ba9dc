/*
 * Declares the POST rows under /v1/project-spaces, from which both host and member take path,
 * right and codecs. Reading the snapshot or ownership and sending an order take the member role,
 * while the other rows demand the owner.
 */
import {
  decodeArchiveImpact,
  decodeProjectSpaceOrder,
  decodeProjectSpaceOwnership,
  decodeProjectSpacesSnapshot,
  decodeSpace,
  parseArchiveSpace,
  parseCreateSpace,
  parseMoveSpaceResource,
  parseOrderSpaces,
  parseRenameSpace,
  parseRestoreSpace,
  parseSpaceId,
} from '../../project-spaces.ts';
import { done, noFields } from './bodies.ts';
import { family, members, ownerOnly, post } from './route.ts';

/**
 * No row gives a path, so its key decides the address: `archiveImpact` becomes
 * /v1/project-spaces/archive-impact, and renaming a key moves the route.
 */
export const projectSpacesRoutes = family(
  { base: '/v1/project-spaces', capability: 'project-spaces-v1', space: false },
  {
    snapshot: post(members, { request: noFields, answer: decodeProjectSpacesSnapshot }),
    ownership: post(members, { request: noFields, answer: decodeProjectSpaceOwnership }),
    order: post(members, { request: parseOrderSpaces, answer: decodeProjectSpaceOrder }),
    create: post(ownerOnly, { request: parseCreateSpace, answer: decodeSpace }, { status: 201 }),
    rename: post(ownerOnly, { request: parseRenameSpace, answer: decodeSpace }),
    archive: post(ownerOnly, { request: parseArchiveSpace, answer: decodeSpace }),
    archiveImpact: post(ownerOnly, { request: parseSpaceId, answer: decodeArchiveImpact }),
    restore: post(ownerOnly, { request: parseRestoreSpace, answer: decodeSpace }),
    moveResource: post(ownerOnly, { request: parseMoveSpaceResource, answer: done }),
  },
);
