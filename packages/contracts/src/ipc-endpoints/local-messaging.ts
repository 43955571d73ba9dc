/*
 * Connects the messenger bots and carries their approvals. Every request and event here is for
 * 'main-frame', a narrower audience than the 'any' of most tables.
 */
import { event, request } from './endpoint.ts';

export const localMessagingEndpoints = {
  status: request('plain', 'main-frame'),
  configure: request('plain', 'main-frame'),
  setDestinations: request('plain', 'main-frame'),
  verify: request('plain', 'main-frame'),
  disconnect: request('plain', 'main-frame'),
  approvalDecide: request('plain', 'main-frame'),
  approvalRequested: event('main-frame'),
  approvalClosed: event('main-frame'),
  statusChanged: event('main-frame'),
} as const;
