import {
  anyText,
  boolean,
  count,
  type Decoder,
  fieldDecoder,
  nullable,
  oneOf,
  type Rule,
  record,
  type TypeOf,
} from './decoder-kit.ts';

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
