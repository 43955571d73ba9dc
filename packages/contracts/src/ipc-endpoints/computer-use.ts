/*
 * Divides permission help and screen work among several pages. Only the help page deals with the
 * permission app, the island shares the view of the screen work and its replies, and
 * highlightPlacement reaches the rim alone.
 */
import { event, request } from './endpoint.ts';

export const computerUseEndpoints = {
  getState: request('plain', 'any'),
  openPermissionPane: request('plain', 'any'),
  closePermissionHelp: request('plain', ['any', 'help']),
  getPermissionApp: request('plain', 'help'),
  startPermissionAppDrag: request('plain', 'help'),
  revealPermissionApp: request('plain', 'help'),
  getScreenWork: request('plain', 'any'),
  setScreenWork: request('plain', 'any'),
  getScreenWorkView: request('plain', ['any', 'island']),
  respondScreenWork: request('plain', ['any', 'island']),
  clearScreenWorkRestored: request('plain', ['any', 'island']),
  highlightPlacement: event('rim'),
  screenWork: event(['any', 'island']),
} as const;
