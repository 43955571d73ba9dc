import { event, request } from './endpoint.ts';

export const pluginsEndpoints = {
  getUsage: request('plain', 'any'),
  openListing: event('main'),
} as const;
