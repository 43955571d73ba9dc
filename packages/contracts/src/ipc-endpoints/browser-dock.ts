/*
 * Carries a presentation from the main window to the dock, and actions back.
 */
import { event, request } from './endpoint.ts';

export const browserDockEndpoints = {
  publishPresentation: request('plain', 'main'),
  getPresentation: request('plain', 'dock'),
  performAction: request('plain', 'dock'),
  setFrame: request('plain', 'dock'),
  presentation: event('dock'),
  action: event('main'),
} as const;
