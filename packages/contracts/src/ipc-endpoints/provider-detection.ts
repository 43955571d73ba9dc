/*
 * Scans for model servers and agents, and keeps the settings for it, through 'plain' requests.
 */
import { request } from './endpoint.ts';

export const providerDetectionEndpoints = {
  scanModelServers: request('plain', 'any'),
  scanAgents: request('plain', 'any'),
  discoverModels: request('plain', 'any'),
  getSettings: request('plain', 'any'),
  setSettings: request('plain', 'any'),
} as const;
