/**
 * Capabilities name what a build understands beyond the protocol version. Host and member compare them as they stand. Those of the
 * routes come with the routes; here stand the others. Name only what is built.
 */

import type { TeamRoute } from './routes/route.ts';
import { TEAM_API_ROUTES } from './routes.ts';
import { NARROW_CAPABILITIES, WIDE_CAPABILITIES } from './support.ts';
import type { TeamProtocolVersion } from './versions.ts';

/** First what a reader of 64 entries must not miss. */
export const ROUTELESS_CAPABILITIES: readonly string[] = [
  // How answers and events are written.
  'semantic-tags-v1',
  'history-extent-v1',
  'ui-blocks-v1',
  'subagents-v1',
  'prompt-multi-select-v1',
  'context-usage-v1',
  'link-recovery-v1',
  'agent-create-model',
  'routine-event-markers',
  'routine-run-event-markers',
  'hosted-site-event-markers',
  // Events.
  'agent-runtime-snapshots',
  'conversation-pagination',
  'agent-activity-v1',
  'skills-events-v1',
  // Providers that each version added.
  'opencode',
  'local-providers',
  'local-providers-v2',
  'local-providers-v3',
  'open-providers-v1',
  'project-space-scope-v1',
  // Kinds of attachments.
  'eml-attachments',
  'media-attachments',
  'zip-attachments',
  'mp4-attachments',
  'svg-attachments',
  'any-file-attachments',
];

const routes = Object.values(TEAM_API_ROUTES).flatMap((group) => Object.values<TeamRoute>(group));
/** All that this build understands as a member. */
export const TEAM_CURRENT_CAPABILITIES: readonly string[] = [
  ...new Set([...ROUTELESS_CAPABILITIES, ...routes.flatMap(({ offeredWith }) => offeredWith ?? [])]),
];

/** What a member announces before it knows the host: that it reads a long list. */
export const TEAM_BOOTSTRAP_CAPABILITIES: readonly string[] = ['open-providers-v1'];

/** Whether the sender of a request reads more than 64 capabilities. */
export const readsWideList = (version: number, capabilities: ReadonlySet<string>): boolean =>
  version >= 8 || capabilities.has('open-providers-v1');
/** How many a request may name. */
export const requestCapabilityLimit = (version: number, capabilities: ReadonlySet<string>): number =>
  readsWideList(version, capabilities) ? WIDE_CAPABILITIES : NARROW_CAPABILITIES;

/** What a member announces to a host: nothing that the host would not know. */
export const teamCapabilitiesForHost = (version: TeamProtocolVersion | null, hostCapabilities: readonly string[]): string[] => {
  if (version === null) return [...TEAM_BOOTSTRAP_CAPABILITIES];
  const known = new Set(hostCapabilities);
  return TEAM_CURRENT_CAPABILITIES.filter((capability) => known.has(capability)).slice(0, requestCapabilityLimit(version, known));
};
