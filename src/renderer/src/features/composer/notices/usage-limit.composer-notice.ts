/*
 * Registers the usage limit notice for collection among the plugged notices.
 */
import type { PluggedNotice } from './plugged-notices.ts';
import { UsageLimitOfAgent } from './usage-limit-of-agent.tsx';

export default { id: 'usage-limit', order: 10, content: UsageLimitOfAgent } satisfies PluggedNotice;
