/*
 * Drives a terminal from opening to closing, with its output and state sent back as events. Every
 * entry is for 'main'.
 */
import { event, request } from './endpoint.ts';

export const terminalEndpoints = {
  isAvailable: request('plain', 'main'),
  open: request('plain', 'main'),
  attach: request('plain', 'main'),
  write: request('plain', 'main'),
  resize: request('plain', 'main'),
  ack: request('plain', 'main'),
  close: request('plain', 'main'),
  query: request('plain', 'main'),
  output: event('main'),
  state: event('main'),
} as const;
