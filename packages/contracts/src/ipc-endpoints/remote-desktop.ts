/*
 * Lists, connects and tests remote desktops and their setup, as 'plain' requests with one
 * 'changed' event.
 */
import { event, request } from './endpoint.ts';

export const remoteDesktopEndpoints = {
  list: request('plain', 'any'),
  connect: request('plain', 'any'),
  disconnect: request('plain', 'any'),
  selectDisplay: request('plain', 'any'),
  test: request('plain', 'any'),
  checkSetup: request('plain', 'any'),
  openSetup: request('plain', 'any'),
  changed: event('any'),
} as const;
