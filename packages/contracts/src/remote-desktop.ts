/** Whether this host's screen can be shared, and what is missing. */
import { boolean, count, instant, nullable, oneOf, type Predicate, type Rule, record, type TypeOf, text } from './decoder-kit.ts';

/**
 * The type below is derived from this list, so a code added here becomes part of it without a
 * second edit.
 */
export const REMOTE_DESKTOP_ERROR_CODES = [
  'host_unavailable',
  'host_permissions_required',
  'session_capacity_reached',
  'session_expired',
  'session_revoked',
  'protocol_mismatch',
  'connection_failed',
] as const;
export type RemoteDesktopErrorCode = (typeof REMOTE_DESKTOP_ERROR_CODES)[number];

/** "unavailable": the check cannot run on this system. */
export const REMOTE_DESKTOP_CHECK_STATES = ['allowed', 'blocked', 'failed', 'unavailable'] as const;
export type RemoteDesktopCheckState = (typeof REMOTE_DESKTOP_CHECK_STATES)[number];
/**
 * One rule serves all five checks of the setup, so each can report any of the four states
 * independently of the others.
 */
const check = oneOf(REMOTE_DESKTOP_CHECK_STATES);

/**
 * The platforms are spelled as Node's `process.platform` gives them, and any other system is
 * refused. `checkedAt` and `message` must be present but may be null.
 */
const setup = record({
  platform: oneOf(['darwin', 'win32', 'linux']),
  hostName: text(255),
  username: text(255),
  checkedAt: nullable(instant),
  screenRecording: check,
  accessibility: check,
  service: check,
  displays: check,
  guiSession: check,
  restartRequired: boolean,
  activeSessions: count,
  /** What to do next. */
  message: nullable(text(1000)),
});
export interface RemoteDesktopSetupStatus extends TypeOf<typeof setup> {}
export const remoteDesktopSetupStatus: Rule<RemoteDesktopSetupStatus> = setup;
export const isRemoteDesktopSetupStatus: Predicate<RemoteDesktopSetupStatus> = setup.is;
