/** What each released version of the protocol knows. Version 8 is the newest; a newer one gets a row here. */
import { matching, oneOf } from '../decoder-kit.ts';
import type { ProviderProfile } from './released/agents.ts';

export const TEAM_PROTOCOL_RANGE = { minimum: 1, maximum: 8 } as const;
export type TeamProtocolVersion = 1 | 2 | 3 | 4 | 5 | 6 | 7 | 8;
export const isTeamProtocolVersion = (value: number): value is TeamProtocolVersion =>
  Number.isInteger(value) && value >= TEAM_PROTOCOL_RANGE.minimum && value <= TEAM_PROTOCOL_RANGE.maximum;

const FIRST = ['codex', 'claude', 'grok'];
const FOURTH = [...FIRST, 'opencode'];
const FIFTH = [...FOURTH, 'antigravity', 'acp'];
const SIXTH = [...FIFTH, 'cursor', 'cline'];
const SEVENTH = [...SIXTH, 'pi', 'muse'];
/** Null: it takes any provider. */
const PROVIDERS: Readonly<Record<TeamProtocolVersion, readonly string[] | null>> = {
  1: FIRST,
  2: FIRST,
  3: FIRST,
  4: FOURTH,
  5: FIFTH,
  6: SIXTH,
  7: SEVENTH,
  8: null,
};

export const knowsProvider = (version: TeamProtocolVersion, provider: string): boolean =>
  PROVIDERS[version]?.includes(provider) ?? true;

const closed = (providers: readonly string[]): ProviderProfile => ({
  provider: oneOf(providers),
  authKind: oneOf(['chatgpt', ...providers.filter((provider) => provider !== 'codex')]),
  isOpen: false,
});
const OPEN: ProviderProfile = {
  provider: matching(/^[a-z][a-z0-9-]{0,63}$/),
  authKind: matching(/^[A-Za-z][A-Za-z0-9-]{0,63}$/),
  isOpen: true,
};
export const providerProfile = (version: TeamProtocolVersion): ProviderProfile => {
  const providers = PROVIDERS[version];
  return providers === null ? OPEN : closed(providers);
};

/** The version in which a member gets its events, by the newest capability that it announces. */
const EVENT_VERSIONS = [
  ['open-providers-v1', 8],
  ['local-providers-v3', 7],
  ['local-providers-v2', 6],
  ['local-providers', 5],
  ['opencode', 4],
] as const;
export const eventVersion = (capabilities: ReadonlySet<string>): TeamProtocolVersion =>
  EVENT_VERSIONS.find(([capability]) => capabilities.has(capability))?.[1] ?? 1;
