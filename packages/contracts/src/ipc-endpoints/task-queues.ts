/*
 * Fills and steers task queues. Subscribing, unsubscribing and the 'invalidated' event are for
 * 'main'; the rest is open to 'any'.
 */
import { event, request } from './endpoint.ts';

export const taskQueuesEndpoints = {
  read: request('plain', 'any'),
  add: request('plain', 'any'),
  start: request('plain', 'any'),
  control: request('plain', 'any'),
  review: request('plain', 'any'),
  subscribe: request('plain', 'main'),
  unsubscribe: request('plain', 'main'),
  invalidated: event('main'),
} as const;
