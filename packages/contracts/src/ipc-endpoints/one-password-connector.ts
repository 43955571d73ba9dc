/*
 * Links 1Password by app or by token, here or on a host. Of the host entries only
 * hostConnectWithToken is 'scoped'; the status and disconnect entries are 'query'.
 */
import { event, request } from './endpoint.ts';

export const onePasswordConnectorEndpoints = {
  status: request('plain', 'any'),
  checkSetup: request('plain', 'any'),
  installCli: request('plain', 'any'),
  openApp: request('plain', 'any'),
  connect: request('plain', 'any'),
  connectWithToken: request('plain', 'any'),
  cancel: request('plain', 'any'),
  disconnect: request('plain', 'any'),
  hostStatus: request('query', 'any'),
  hostConnectWithToken: request('scoped', 'any'),
  hostDisconnect: request('query', 'any'),
  changed: event('any'),
} as const;
