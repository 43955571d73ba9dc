/*
 * Downloads, measures and removes provider runtimes through 'plain' requests, with one undecoded
 * event open to 'any'.
 */
import { event, request } from './endpoint.ts';

export const providerRuntimesEndpoints = {
  getStatus: request('plain', 'any'),
  download: request('plain', 'any'),
  cancel: request('plain', 'any'),
  checkForUpdates: request('plain', 'any'),
  removeDownload: request('plain', 'any'),
  measureDownload: request('plain', 'any'),
  event: event('any'),
} as const;
