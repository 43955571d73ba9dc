/*
 * Bare rows: choose, apply and discard name a server, while this installation answers the others.
 */
import { request } from './endpoint.ts';

export const agentImportEndpoints = {
  choose: request('query', 'any'),
  apply: request('scoped', 'any'),
  discard: request('scoped', 'any'),
  saveSkill: request('plain', 'any'),
  openExportAgent: request('plain', 'any'),
  readHermes: request('plain', 'any'),
  chooseHermes: request('plain', 'any'),
  applyHermes: request('plain', 'any'),
} as const;
