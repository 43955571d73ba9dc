/*
 * Reports product use and reads or sets the consent for usage stats, all by 'plain' requests open
 * to 'any'.
 */
import { request } from './endpoint.ts';

export const usageStatsEndpoints = {
  reportProductEvent: request('plain', 'any'),
  reportOnboardingStep: request('plain', 'any'),
  reportFeatureUsed: request('plain', 'any'),
  reportMarketplace: request('plain', 'any'),
  getUsageStats: request('plain', 'any'),
  setUsageStatsConsent: request('plain', 'any'),
} as const;
