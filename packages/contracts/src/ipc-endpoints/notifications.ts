import { event, request } from './endpoint.ts';

export const notificationsEndpoints = {
  getPreference: request('plain', 'any'),
  setPreference: request('plain', 'any'),
  test: request('plain', 'any'),
  getDoNotDisturb: request('plain', 'any'),
  openSettings: request('plain', 'any'),
  setEventSoundPlays: request('plain', 'any'),
  opened: event('main'),
} as const;
