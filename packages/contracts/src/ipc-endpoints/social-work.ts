/*
 * Shows social work, decides on it and keeps its trust list. Requests and event alike are for
 * 'owner', never 'any'.
 */
import { event, request } from './endpoint.ts';

export const socialWorkEndpoints = {
  snapshot: request('plain', 'owner'),
  states: request('plain', 'owner'),
  decide: request('plain', 'owner'),
  cancel: request('plain', 'owner'),
  review: request('plain', 'owner'),
  trustList: request('plain', 'owner'),
  trustSet: request('plain', 'owner'),
  trustRevoke: request('plain', 'owner'),
  changed: event('owner'),
} as const;
