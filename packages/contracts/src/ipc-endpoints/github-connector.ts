/*
 * Lists the calls that link GitHub and reach its repositories, in two sets. The entries without a
 * prefix are 'plain'; their host counterparts are all 'query', even those that connect or
 * disconnect. One 'changed' event serves both sets.
 */
import { event, request } from './endpoint.ts';

export const githubConnectorEndpoints = {
  status: request('plain', 'any'),
  connect: request('plain', 'any'),
  cancel: request('plain', 'any'),
  disconnect: request('plain', 'any'),
  repositories: request('plain', 'any'),
  openVerification: request('plain', 'any'),
  openInstall: request('plain', 'any'),
  hostStatus: request('query', 'any'),
  hostConnect: request('query', 'any'),
  hostCancel: request('query', 'any'),
  hostDisconnect: request('query', 'any'),
  hostRepositories: request('query', 'any'),
  hostOpenVerification: request('query', 'any'),
  hostOpenInstall: request('query', 'any'),
  changed: event('any'),
} as const;
