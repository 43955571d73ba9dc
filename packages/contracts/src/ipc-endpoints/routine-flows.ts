/*
 * Reads the routine canvas and edits its positions and links, all through 'scoped' requests.
 */
import { request } from './endpoint.ts';

export const routineFlowsEndpoints = {
  canvas: request('scoped', 'any'),
  savePosition: request('scoped', 'any'),
  removePosition: request('scoped', 'any'),
  connect: request('scoped', 'any'),
  disconnect: request('scoped', 'any'),
  updateLink: request('scoped', 'any'),
} as const;
