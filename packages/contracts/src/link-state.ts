/** The state of one link that a chat depends on: to the server of its agent, or from there to the agent's model. */
import { LINK_FAILURE_REASONS, type LinkRecoveryEvent, linkRecoveryEvent } from './conversation-snapshot.ts';
import {
  count,
  list,
  nullable,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  text,
  variants,
  where,
} from './decoder-kit.ts';

export const LINK_LAYERS = ['server', 'model'] as const;
export const LINK_ACTIONS = ['retry', 'stop', 'change-model', 'sign-in', 'update', 'details'] as const;
export type LinkAction = (typeof LINK_ACTIONS)[number];
export type LinkFailureReason = (typeof LINK_FAILURE_REASONS)[number];

interface LinkOutage {
  layer: (typeof LINK_LAYERS)[number];
  /** The name of the server or the provider. */
  subject: string;
  reason: LinkFailureReason;
  reference: string | null;
}
export type LinkState =
  | { phase: 'ok' }
  | { phase: 'recovered'; layer: LinkOutage['layer']; subject: string; resent?: number; recovery?: LinkRecoveryEvent }
  | (LinkOutage & { phase: 'failed'; actions: LinkAction[] })
  | (LinkOutage & { phase: 'cooldown'; nextInSec: number })
  /** `since` is when the outage began, in milliseconds. */
  | (LinkOutage & { phase: 'reconnecting'; attempt: number; of: number; nextInSec: number | null; since: number });

const about = { layer: oneOf(LINK_LAYERS), subject: text(256) };
const outage = { ...about, reason: oneOf(LINK_FAILURE_REASONS), reference: nullable(text(1024)) };
const states: Rule<LinkState> = variants('phase', {
  ok: {},
  recovered: { ...about, resent: optional(count), recovery: optional(linkRecoveryEvent) },
  failed: { ...outage, actions: list(oneOf(LINK_ACTIONS), 2) },
  cooldown: { ...outage, nextInSec: count },
  reconnecting: { ...outage, attempt: position, of: position, nextInSec: nullable(count), since: count },
});
export const linkState: Rule<LinkState> = where(states, (state) => state.phase !== 'reconnecting' || state.of >= state.attempt);

export const modelLinkState: Rule<LinkState> = where(linkState, (state) => state.phase === 'ok' || state.layer === 'model');
export const isModelLinkState: Predicate<LinkState> = modelLinkState.is;

/** How a window's connection to a joined server is coming back. */
export interface ServerRecovery {
  /** "waiting" for the next try, "suspended" until the person does something, and others while a try runs. */
  readonly phase: string;
  readonly subject: string;
  readonly remainingSeconds: number;
  readonly attempt: number;
  readonly limit: number;
  readonly since: number;
  readonly reason: LinkFailureReason;
  readonly reference: string | null;
}
/** The state of the link to a server that does not tell it by itself. */
export const linkFromRecovery = ({ phase, subject, reason, reference, ...recovery }: ServerRecovery): LinkState => {
  const link: LinkOutage = { layer: 'server', subject, reason, reference };
  const nextInSec = Math.max(0, recovery.remainingSeconds);
  if (phase === 'online') return { phase: 'ok' };
  // Nothing is tried any more: the sign-in is lost, or the versions do not fit.
  if (phase === 'suspended') return { ...link, phase: 'failed', actions: [] };
  if (phase === 'cooldown') return { ...link, phase, nextInSec };
  return {
    ...link,
    phase: 'reconnecting',
    attempt: Math.max(1, Math.min(recovery.attempt, recovery.limit)),
    of: recovery.limit,
    nextInSec: phase === 'waiting' ? nextInSec : null,
    since: recovery.since,
  };
};
