/** Agents and their programs, as the released versions carry them. Versions differ only in the providers that they know. */
import {
  boolean,
  count,
  either,
  finite,
  integer,
  list,
  literal,
  mapOf,
  matching,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  text,
  variants,
  where,
} from '../../decoder-kit.ts';
import { clipped, effort, hue, id, seed, timeText } from './values.ts';

/**
 * Rules for an agent's record, its changes, the status of its program and the sidebar that
 * arranges agents. The sidebar and usage rules are fixed, while the agent ones come from
 * agentRecords, which takes a ProviderProfile and puts its provider rules into several records at
 * once. bodies.ts calls it once for a profile and spreads the results over requests, answers and
 * events.
 */
const model = matching(/^[A-Za-z0-9][A-Za-z0-9._:/-]{0,159}$/);

const section = record({ id, name: text(40, 1) });
export const sidebarLayout = record({
  revision: count,
  sections: list(section, 100),
  order: list(id),
  agentAssignments: mapOf(id),
  agentOrder: list(id, Number.POSITIVE_INFINITY, { distinct: (agentId) => agentId }),
});
/** These bodies name agents as the application does. */
export const sidebarAction = variants('type', {
  create: { name: text(40), agentId: optional(id) },
  rename: { sectionId: id, name: text(40) },
  delete: { sectionId: id },
  move: { sectionId: id, direction: oneOf(['up', 'down']), steps: optional(integer(1)) },
  assign: { agentId: id, sectionId: nullable(id) },
  'move-agent': { agentId: id, sectionId: nullable(id), beforeAgentId: nullable(id) },
});

/**
 * usedPercent is a finite number without a range, so 103.5 passes; readers must not assume a
 * ceiling of 100.
 */
const usageWindow = record({ usedPercent: finite, windowDurationMins: nullable(integer(0)), resetsAt: nullable(finite) });
const usageLimit = record({ id, primary: nullable(usageWindow), secondary: nullable(usageWindow) });
export const usage = record({ limits: list(usageLimit) });

/**
 * The lower bound of version is moved below zero, so -1 passes here, unlike the counts elsewhere
 * that start at 0.
 */
const marketplaceSource = record({
  agentId: id,
  versionId: id,
  version: integer(Number.MIN_SAFE_INTEGER),
  skillIds: list(id, 100),
  routineIds: list(id, 64),
});

/** `isOpen`: the version takes providers that it does not know, and shows them by the name that the host gives. */
export interface ProviderProfile {
  /**
   * Used for an agent, for a change to it, for the id in providerStatus and for a model option, so
   * a narrower rule tightens those four together.
   */
  readonly provider: Rule<string>;
  /**
   * Goes into the last form of status.auth, the one with an email; the kinds unsupported, unknown
   * and signed-out are fixed.
   */
  readonly authKind: Rule<string>;
  readonly isOpen: boolean;
}

/**
 * providerStatus is not returned itself; it reaches callers through status.providers.
 */
export const agentRecords = ({ provider, authKind, isOpen }: ProviderProfile) => {
  const agent = record({
    id,
    provider,
    name: text(80),
    title: text(120),
    description: text(2000),
    notifications: boolean,
    model,
    reasoningEffort: effort,
    threadId: nullable(id),
    workspacePath: text(4096),
    preview: text(100_000),
    updatedAt: nullable(timeText),
    avatarSeed: seed,
    avatarHue: nullable(hue),
    avatarUrl: nullable(text(2048)),
    marketplaceSource: optional(marketplaceSource),
  });

  // Here optional lets a field be left out and nullable lets it be null, so avatarHue needs both.
  // The model is plain text up to 160 characters, looser than the pattern that the agent record
  // demands.
  const update = record({
    name: optional(text(80)),
    title: optional(text(120)),
    description: optional(text(2000)),
    notifications: optional(boolean),
    provider: optional(provider),
    model: optional(text(160)),
    reasoningEffort: optional(effort),
    avatarSeed: optional(text(128)),
    avatarHue: optional(nullable(hue)),
  });

  // With isOpen false the spread adds nothing, so displayName is then no part of the record.
  const providerStatus = record({
    id: provider,
    state: oneOf(['not-started', 'checking', 'available', 'sign-in-required', 'not-installed', 'outdated', 'error']),
    version: nullable(text(160)),
    message: nullable(clipped(2000)),
    email: optional(nullable(text(254))),
    connectionState: optional(literal('connecting')),
    checkError: optional(nullable(clipped(2000))),
    ...(isOpen && { displayName: optional(text(80)) }),
  });
  const capability = oneOf(['ready', 'unavailable']);
  const status = record({
    phase: oneOf(['idle', 'starting', 'ready', 'restarting', 'blocked', 'stopped']),
    cliVersion: nullable(text(160)),
    auth: either(
      record({ kind: literal('unsupported'), accountType: text(160) }),
      record({ kind: oneOf(['unknown', 'signed-out']) }),
      record({ kind: authKind, email: nullable(text(254)) }),
    ),
    providers: optional(list(providerStatus)),
    capabilities: record({ chat: capability, browser: capability, computerUse: capability }),
    message: nullable(clipped(2000)),
    fullAccess: literal(true),
  });

  // The check on update counts keys, not values: { avatarHue: null } has one key and passes, an
  // object without keys is refused.
  return {
    agent,
    update: where(update, (change) => Object.keys(change).length > 0),
    status,
    modelOption: record({
      provider,
      id: text(160),
      name: text(160),
      description: text(2000),
      defaultReasoningEffort: effort,
      supportedReasoningEfforts: list(effort),
    }),
  };
};
export type AgentRecords = ReturnType<typeof agentRecords>;
