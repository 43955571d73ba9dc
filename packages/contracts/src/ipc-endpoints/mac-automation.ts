/*
 * Holds a single 'plain' request for Mac automation, without decoders.
 */
import { request } from './endpoint.ts';

export const macAutomationEndpoints = {
  request: request('plain', 'any'),
} as const;
