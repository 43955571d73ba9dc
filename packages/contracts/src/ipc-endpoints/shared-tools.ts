/*
 * Publishes, downloads, deletes and lists shared tools through 'plain' requests without decoders.
 */
import { request } from './endpoint.ts';

export const sharedToolsEndpoints = {
  publishSharedTool: request('plain', 'any'),
  downloadSharedTool: request('plain', 'any'),
  deleteSharedTool: request('plain', 'any'),
  listSharedTools: request('plain', 'any'),
} as const;
