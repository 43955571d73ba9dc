/** Becoming a member of another server: by an invitation, or by its direct code when it is the person's own. */
import {
  anyText,
  type Decoder,
  decoder,
  either,
  literal,
  nullable,
  number,
  oneOf,
  type Rule,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type ServerSummary, serverSummary } from './servers.ts';

/**
 * One rule for a link wherever it arrives: inside an invitation, bare, or as a pending invite,
 * where null is accepted too. The three decoders share its length limit and their error text.
 */
const inviteUrl = text(INPUT_LIMITS.inviteUrl);
const invitation = record({ inviteUrl });
export interface Invitation extends TypeOf<typeof invitation> {}
export const decodeInvitation: Decoder<Invitation> = decoder<Invitation>(invitation, 'Invalid invitation link.');
/** A link that came from outside, such as a web page. */
export const decodeInviteUrl: Decoder<string> = decoder(inviteUrl, 'Invalid invitation link.');
export const decodePendingInvite: Decoder<string | null> = decoder(nullable(inviteUrl), 'Invalid invitation link.');

/**
 * The SSH target and the code borrow the text rule of invite links, so changing the limit for
 * links changes it for these two as well.
 */
const directAdd = record({ sshPort: number, sshTarget: inviteUrl, code: inviteUrl });
export interface DirectAdd extends TypeOf<typeof directAdd> {}
export const decodeDirectAdd: Decoder<DirectAdd> = decoder<DirectAdd>(directAdd, 'Server details are required.');

/**
 * The constant tuple feeds both the type and the rule below. A code added here is accepted by the
 * decoder at once, while one missing here makes the whole failure result invalid.
 */
export const ADD_DIRECT_FAILURES = [
  'sshTargetInvalid',
  'pairCodeInvalid',
  'sshKeyRejected',
  'sshHostKeyUnknown',
  'sshHostKeyChanged',
  'sshUnreachable',
  'sshPortBusy',
  'pairServerMismatch',
  'versionMismatch',
  'deviceLimit',
  'pairCodeExpired',
  'serverNotRunning',
  'unknown',
] as const;
export type AddDirectFailure = (typeof ADD_DIRECT_FAILURES)[number];
/**
 * The value of ok decides the shape: true comes with the joined server, false with a listed code
 * and a message. Test ok before reading the other fields.
 */
const addDirectResult = either(
  record({ ok: literal(true), server: serverSummary as Rule<ServerSummary> }),
  record({ ok: literal(false), code: oneOf(ADD_DIRECT_FAILURES), message: anyText }),
);
export type AddDirectResult = TypeOf<typeof addDirectResult>;
export const decodeAddDirectResult: Decoder<AddDirectResult> = decoder(addDirectResult, 'Invalid result.');

const phase = oneOf(['ssh', 'join']);
/** How far the adding has come. */
export type AddDirectPhase = TypeOf<typeof phase>;
export const decodeAddDirectPhase: Decoder<AddDirectPhase> = decoder(phase, 'Invalid phase.');
