/*
 * Links the main window with the island. The main window publishes a presentation and sets the
 * preference; the island reads both, and its actions come back to the main window as events.
 * Geometry and preference events go to both.
 */
import { event, request } from './endpoint.ts';

export const dynamicIslandEndpoints = {
  getPreference: request('plain', ['main', 'island']),
  setPreference: request('plain', 'main'),
  publishPresentation: request('plain', 'main'),
  getBuiltInDisplayGeometry: request('plain', 'main'),
  getPresentation: request('plain', 'island'),
  performAction: request('plain', 'island'),
  performHaptic: request('plain', 'island'),
  showContextMenu: request('plain', 'island'),
  setInteractive: request('plain', 'island'),
  appFocus: event('island'),
  presentation: event('island'),
  pointerLeft: event('island'),
  geometry: event(['main', 'island']),
  preference: event(['main', 'island']),
  action: event('main'),
  dismissQuestion: event('island'),
} as const;
