/*
 * Writes local skills, installs them or those of a catalog, and switches them on or off. Every
 * request is 'plain' and open to 'any'.
 */
import { request } from './endpoint.ts';

export const skillsEndpoints = {
  localList: request('plain', 'any'),
  localGet: request('plain', 'any'),
  localCreate: request('plain', 'any'),
  localRevise: request('plain', 'any'),
  localInstall: request('plain', 'any'),
  catalogInstall: request('plain', 'any'),
  listInstalled: request('plain', 'any'),
  uninstall: request('plain', 'any'),
  setEnabled: request('plain', 'any'),
} as const;
