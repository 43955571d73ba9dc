/** This person's own messenger bots, through which agents may write once each message is approved. */
import {
  type Decoder,
  decoder,
  filled,
  list,
  oneOf,
  optional,
  type Rule,
  strictRecord,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';

/**
 * The one source for the type and the decoders below: a messenger added here is accepted by all of
 * them.
 */
export const LOCAL_MESSAGING_PLATFORMS = ['telegram', 'discord', 'slack'] as const;
export type LocalMessagingPlatform = (typeof LOCAL_MESSAGING_PLATFORMS)[number];
/**
 * The token, destination id, label and approval id are bounded in length, while 'destinations'
 * bounds how many entries a list may hold.
 */
export const LOCAL_MESSAGING_LIMITS = {
  token: 512,
  destinations: 32,
  destinationId: 128,
  label: 80,
  name: 80,
  text: 4000,
  approvalId: 128,
} as const;
/**
 * Kept as a readonly tuple, so a union type can be drawn from it in the way LocalMessagingPlatform
 * is drawn from its list.
 */
export const LOCAL_MESSAGING_STATES = [
  'disconnected',
  'verifying',
  'connected',
  'auth_required',
  'offline',
  'unavailable',
] as const;
export const LOCAL_MESSAGING_UNAVAILABLE_REASONS = ['inactive', 'secure_storage', 'profile_locked', 'not_loaded'] as const;
/**
 * Has no entry for an approved message; 'denied' is the one that matches a decision of the person.
 */
export const LOCAL_MESSAGING_APPROVAL_CLOSED_REASONS = [
  'denied',
  'tainted',
  'invalid',
  'cancelled',
  'expired',
  'disconnected',
  'configuration_changed',
  'lock_lost',
] as const;

const platform = oneOf(LOCAL_MESSAGING_PLATFORMS);
/**
 * The id must be filled, but the label may be absent, so code that shows a destination needs
 * something to fall back on.
 */
const destination = strictRecord({
  id: filled(LOCAL_MESSAGING_LIMITS.destinationId),
  label: optional(text(LOCAL_MESSAGING_LIMITS.label)),
});
/** A chat of the messenger, under the person's own name for it. */
export interface LocalMessagingDestination extends TypeOf<typeof destination> {}
/**
 * Allows up to 32 destinations, each checked by the rule above.
 */
const destinations: Rule<LocalMessagingDestination[]> = list<LocalMessagingDestination>(
  destination,
  LOCAL_MESSAGING_LIMITS.destinations,
);

/** Its refusals never hold the token. */
const configure = strictRecord({ platform, token: filled(LOCAL_MESSAGING_LIMITS.token), destinations });
export interface LocalMessagingConfigureInput extends TypeOf<typeof configure> {}
/**
 * The message is a constant, so nothing typed into the setup is part of it.
 */
export const decodeLocalMessagingConfigureInput: Decoder<LocalMessagingConfigureInput> = decoder<LocalMessagingConfigureInput>(
  configure,
  'Invalid messenger setup.',
);
export interface LocalMessagingDestinationsInput {
  platform: LocalMessagingPlatform;
  destinations: LocalMessagingDestination[];
}
/**
 * Takes the platform and its destinations without a token, so the destinations can change without
 * the token being sent again.
 */
export const decodeLocalMessagingDestinationsInput: Decoder<LocalMessagingDestinationsInput> = decoder(
  strictRecord({ platform, destinations }),
  'Invalid messenger destinations.',
);
/**
 * For calls that need to know nothing but which messenger is meant.
 */
export const decodeLocalMessagingPlatformInput: Decoder<{ platform: LocalMessagingPlatform }> = decoder(
  strictRecord({ platform }),
  'Invalid messenger.',
);

/**
 * Permits ASCII letters, digits, underscore and hyphen, up to 128 characters. 'a1-b_2' passes;
 * 'a/b', 'a b' and an empty id do not. The anchors make the pattern cover the whole id, so one
 * stray character refuses it.
 */
export const localMessagingApprovalId: Rule<string> = where(filled(LOCAL_MESSAGING_LIMITS.approvalId), (id) =>
  /^[A-Za-z0-9_-]+$/.test(id),
);
export interface LocalMessagingApprovalDecision {
  approvalId: string;
  decision: 'approve' | 'deny';
}
/**
 * Accepts exactly 'approve' or 'deny'; the two words must stay equal to those in the interface
 * above.
 */
export const decodeLocalMessagingApprovalDecisionInput: Decoder<LocalMessagingApprovalDecision> = decoder(
  strictRecord({ approvalId: localMessagingApprovalId, decision: oneOf(['approve', 'deny']) }),
  'Invalid message approval.',
);
