/*
 * Bare rows, all scoped: each one names a server and carries a payload.
 */
import { request } from './endpoint.ts';

export const channelMemoriesEndpoints = {
  listChannelMemories: request('scoped', 'any'),
  createChannelMemory: request('scoped', 'any'),
  updateChannelMemory: request('scoped', 'any'),
  deleteChannelMemory: request('scoped', 'any'),
  clearChannelMemories: request('scoped', 'any'),
} as const;
