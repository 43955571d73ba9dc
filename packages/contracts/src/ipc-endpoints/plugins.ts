/*
 * Reads plugin usage and tells the 'main' audience which marketplace listing to open, by a checked
 * slug.
 */
import { decoder } from '../decoder-kit.ts';
import { pluginSlug } from '../external-links.ts';
import { event, request } from './endpoint.ts';

export const pluginsEndpoints = {
  getUsage: request('plain', 'any'),
  openListing: event('main', decoder(pluginSlug, 'Invalid marketplace listing.')),
} as const;
