/*
 * Holds the two 'plain' requests that create and follow a server claim.
 */
import { request } from './endpoint.ts';

export const hostedServersEndpoints = {
  createServerClaim: request('plain', 'any'),
  getServerClaimStatus: request('plain', 'any'),
} as const;
