/*
 * Edits workflows and their versions, and runs them step by step. Only 'list' is 'query';
 * everything else is 'scoped', including plain reads such as 'get', 'versions' and 'runs'. There
 * is no event in this table.
 */
import { request } from './endpoint.ts';

export const workflowsEndpoints = {
  list: request('query', 'any'),
  get: request('scoped', 'any'),
  create: request('scoped', 'any'),
  rename: request('scoped', 'any'),
  delete: request('scoped', 'any'),
  saveGraph: request('scoped', 'any'),
  versions: request('scoped', 'any'),
  versionGraph: request('scoped', 'any'),
  restoreVersion: request('scoped', 'any'),
  startRun: request('scoped', 'any'),
  runStep: request('scoped', 'any'),
  stopStep: request('scoped', 'any'),
  stopRun: request('scoped', 'any'),
  retryStep: request('scoped', 'any'),
  decide: request('scoped', 'any'),
  runs: request('scoped', 'any'),
  run: request('scoped', 'any'),
  rotateWebhookSecret: request('scoped', 'any'),
} as const;
