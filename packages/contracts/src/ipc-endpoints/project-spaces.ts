/*
 * Reads and changes the spaces of a server's projects. Two 'query' reads take no payload, while
 * every 'scoped' request parses one. Each answer passes through decodeProjectSpaceResult, and the
 * 'changed' event follows up with a server id alone, so a listener has to ask again for the
 * contents.
 */
import {
  decodeArchiveImpact,
  decodeProjectSpaceOrder,
  decodeProjectSpaceOwnership,
  decodeProjectSpaceResult,
  decodeProjectSpacesSnapshot,
  decodeSpace,
  parseArchiveSpace,
  parseCreateSpace,
  parseMoveSpaceResource,
  parseOrderSpaces,
  parseRenameSpace,
  parseRestoreSpace,
  parseShowSpace,
  parseSpaceId,
} from '../project-spaces.ts';
import { decodeServerId } from '../server-selection.ts';
import { decodeNothing, event, request } from './endpoint.ts';

/**
 * For changes that report no value: the answer is still wrapped as a result, so it is not the same
 * as a bare decodeNothing.
 */
const nothing = decodeProjectSpaceResult(decodeNothing);
/**
 * Create, rename, archive and restore all answer with the space they touched, in the same
 * wrapping.
 */
const space = decodeProjectSpaceResult(decodeSpace);

export const projectSpacesEndpoints = {
  snapshot: request('query', 'any', {
    payload: decodeNothing,
    answer: decodeProjectSpaceResult(decodeProjectSpacesSnapshot),
  }),
  show: request('scoped', 'any', { payload: parseShowSpace, answer: nothing }),
  create: request('scoped', 'any', { payload: parseCreateSpace, answer: space }),
  rename: request('scoped', 'any', { payload: parseRenameSpace, answer: space }),
  order: request('scoped', 'any', { payload: parseOrderSpaces, answer: decodeProjectSpaceResult(decodeProjectSpaceOrder) }),
  archive: request('scoped', 'any', { payload: parseArchiveSpace, answer: space }),
  restore: request('scoped', 'any', { payload: parseRestoreSpace, answer: space }),
  ownership: request('query', 'any', {
    payload: decodeNothing,
    answer: decodeProjectSpaceResult(decodeProjectSpaceOwnership),
  }),
  archiveImpact: request('scoped', 'any', { payload: parseSpaceId, answer: decodeProjectSpaceResult(decodeArchiveImpact) }),
  moveResource: request('scoped', 'any', { payload: parseMoveSpaceResource, answer: nothing }),
  /** What `snapshot` or `ownership` of this server answer is new. */
  changed: event('any', decodeServerId),
} as const;
