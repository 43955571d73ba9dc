/*
 * Bare rows without decoders; those that search, install, cancel or remove carry a payload.
 */
import { request } from './endpoint.ts';

export const acpRegistryEndpoints = {
  search: request('scoped', 'any'),
  installed: request('query', 'any'),
  status: request('query', 'any'),
  install: request('scoped', 'any'),
  cancel: request('scoped', 'any'),
  remove: request('scoped', 'any'),
} as const;
