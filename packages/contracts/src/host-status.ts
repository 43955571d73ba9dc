/*
 * Checks what is reported about this computer as a host, and the two requests that set its name
 * and logo. The status rule serves both as a part of larger records and as a decoder of its own,
 * so the two uses can't drift apart. Setup and later change share the rules for name and logo:
 * setup needs a name, while a change may carry either one alone.
 */
import { accountPicture } from './central-auth.ts';
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  fieldDecoder,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

const status = record({
  phase: oneOf(['idle', 'unconfigured', 'online', 'error']),
  configured: boolean,
  enabledOnLaunch: boolean,
  serverId: nullable(anyText),
  serverName: nullable(anyText),
  logoUrl: nullable(anyText),
  apiUrl: nullable(anyText),
  apiOnline: boolean,
  remoteDesktopReady: boolean,
  remoteDesktopScreenRecordingDenied: boolean,
  remoteDesktopUnattended: boolean,
  remoteDesktopActiveSessions: count,
  remoteDesktopMaxSessions: count,
  message: nullable(anyText),
});
/** This computer as the host of a team. */
export interface HostStatus extends TypeOf<typeof status> {}
export const hostStatus: Rule<HostStatus> = status;
export const decodeHostStatus: Decoder<HostStatus> = fieldDecoder<HostStatus>(status, 'Invalid host status.');

/**
 * Spaces at the ends don't count towards the minimum: with a minimum of 6, "  abcd  " is 8
 * characters long but fails with 4.
 */
const serverName = where(text(INPUT_LIMITS.serverName), (name) => name.trim().length >= INPUT_LIMITS.serverNameMin);
const logo = optional(nullable(accountPicture));
const configuration = record({ serverName, logo });
export interface HostConfiguration extends TypeOf<typeof configuration> {}
export const parseHostConfig: Decoder<HostConfiguration> = decoder<HostConfiguration>(
  configuration,
  'Server name must contain at least 6 characters.',
);
const identityChange = record({ serverName: optional(serverName), logo });
/** Null takes the logo away. */
export interface HostIdentityRequest extends TypeOf<typeof identityChange> {}
/**
 * Counts keys, not values: `{}` is refused, while `{ logo: null }` has one key and is a real
 * change.
 */
export const parseHostIdentity: Decoder<HostIdentityRequest> = decoder(
  where<HostIdentityRequest>(identityChange, (change) => Object.keys(change).length > 0),
  'A host identity change is required.',
);
