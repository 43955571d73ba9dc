import { event, request } from './endpoint.ts';

export const authEndpoints = {
  getState: request('plain', 'any'),
  retry: request('plain', 'any'),
  requestEmailCode: request('plain', 'any'),
  verifyEmailCode: request('plain', 'any'),
  updateName: request('plain', 'any'),
  updateAvatar: request('plain', 'any'),
  logout: request('plain', 'any'),
  changed: event('any'),
} as const;
