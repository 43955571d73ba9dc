/*
 * Lists the requests that manage event routines, their secret and their activity; the status read
 * is 'query', every other entry 'scoped', and none names a decoder.
 */
import { request } from './endpoint.ts';

export const eventsEndpoints = {
  getStatus: request('query', 'any'),
  listRoutines: request('scoped', 'any'),
  saveRoutine: request('scoped', 'any'),
  deleteRoutine: request('scoped', 'any'),
  testRoutine: request('scoped', 'any'),
  rotateSecret: request('scoped', 'any'),
  listActivity: request('scoped', 'any'),
  listRoutineRuns: request('scoped', 'any'),
  sendTestEvent: request('scoped', 'any'),
} as const;
