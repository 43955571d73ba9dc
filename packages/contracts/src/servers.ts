/** The servers that a person works on: this computer first, then every joined one; and the choice among them. */
import { LINK_RECOVERIES, linkRecoveryEvent } from './conversation-snapshot.ts';
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  filled,
  finite,
  identifier,
  list,
  listing,
  literal,
  nullable,
  oneOf,
  optional,
  position,
  prepared,
  type Rule,
  record,
  spare,
  type TypeOf,
  variants,
  where,
} from './decoder-kit.ts';
import { hostPublicKey } from './host-key-handover.ts';
import { legacyOf } from './legacy-names.ts';
import { isDynamicRecord } from './runtime-values.ts';
import { TEAM_ROLES } from './team-members.ts';

/** This installation's own server. */
export const LOCAL_SERVER_ID = 'local';

export const SERVER_NOTIFICATION_LEVELS = ['all', 'needs-me', 'nothing'] as const;
export type ServerNotificationLevel = (typeof SERVER_NOTIFICATION_LEVELS)[number];

const milliseconds = where(finite, (value) => value >= 0);
const protocolRange = record({ minimum: position, maximum: position });
const compatibility = record({
  localAppVersion: anyText,
  /** Null until the host has answered. */
  hostAppVersion: nullable(anyText),
  localProtocol: protocolRange,
  hostProtocol: nullable(protocolRange),
  negotiatedProtocol: nullable(count),
  capabilities: list(anyText),
});
export interface ServerCompatibility extends TypeOf<typeof compatibility> {}

const issue = record({
  code: oneOf([
    'network_unavailable',
    'protocol_error',
    'authentication_required',
    'client_update_required',
    'host_update_required',
  ]),
  message: anyText,
  retryable: boolean,
  reference: spare(anyText, 'reference of a server issue'),
});
export interface ServerIssue extends TypeOf<typeof issue> {}

const transportFields = { attempt: count, since: nullable(milliseconds), retryAt: literal(null) };
const nativeTransport = variants('phase', {
  online: transportFields,
  offline: transportFields,
  /** Between two attempts to connect. */
  waiting: { ...transportFields, retryAt: nullable(milliseconds) },
  suspended: {
    ...transportFields,
    reason: spare(oneOf(['auth', 'version-mismatch', 'unknown']), 'reason of a suspended connection'),
  },
});
/** The live connection of a joined server. */
export type NativeTransport = TypeOf<typeof nativeTransport>;

const startStep = record({ step: oneOf(['machine', 'tevu', 'provider_limit']), startedAt: milliseconds });
const hostedStart = prepared(startStep, (value) =>
  isDynamicRecord(value) && value.step === legacyOf('tevu') ? { ...value, step: 'tevu' } : value,
);

const summary = record({
  id: identifier,
  name: anyText,
  kind: oneOf(['local', 'remote']),
  state: oneOf(['online', 'offline', 'connecting', 'error', 'incompatible']),
  active: boolean,
  /** Grows with every change of the active server, and is the same on all entries of one list. */
  activeRevision: optional(count),
  /** Null for this computer, whose person counts as its owner. */
  role: nullable(oneOf(TEAM_ROLES)),
  apiUrl: nullable(anyText),
  logoUrl: nullable(anyText),
  remoteDesktopAvailable: boolean,
  notificationLevel: oneOf(SERVER_NOTIFICATION_LEVELS),
  notificationsMuted: boolean,
  notificationsMutedUntil: nullable(milliseconds),
  compatibility: nullable(compatibility as Rule<ServerCompatibility>),
  issue: nullable(issue as Rule<ServerIssue>),
  pinnedDevicePublicKey: spare(hostPublicKey, 'device key of a server'),
  thisComputer: spare(literal(true), 'mark of a server on this computer'),
  sshTarget: spare(anyText, 'SSH target of a server'),
  hosted: spare(boolean, 'mark of a hosted server'),
  memberLimit: spare(position, 'member limit of a server'),
  nativeTransport: spare(nativeTransport as Rule<NativeTransport>, 'connection state of a server'),
  connectionSequence: spare(count, 'connection count of a server'),
  capabilitiesPending: spare(literal(true), 'pending mark of a server'),
  hostRestart: spare(
    nullable(record({ state: oneOf(['restarting', 'updating']), version: nullable(filled(64)) })),
    'restart of a server',
  ),
  hostedSleep: spare(nullable(oneOf(['sleeping', 'waking'])), 'sleep of a hosted server'),
  hostedIssue: spare(nullable(record({ code: filled(128), message: anyText })), 'issue of a hosted server'),
  hostedStart: spare(nullable(hostedStart), 'start of a hosted server'),
  linkRecoveries: spare(list(linkRecoveryEvent, LINK_RECOVERIES), 'link recoveries of a server'),
});
/** What a newer host says in an optional part is left out when this build does not know it: the server stays. */
export interface ServerSummary extends TypeOf<typeof summary> {}
export const serverSummary: Rule<ServerSummary> = summary;
export const decodeServer: Decoder<ServerSummary> = decoder(serverSummary, 'Invalid server.');

const serverList = decoder(listing(serverSummary, 'server'), 'Invalid server list.');
/** A list that tells its revision must agree with itself about the active server. */
export const decodeServers: Decoder<ServerSummary[]> = (value) => {
  const servers = serverList(value);
  const stamp = servers.find(({ activeRevision }) => activeRevision !== undefined)?.activeRevision;
  const agrees =
    servers.every(({ activeRevision }) => activeRevision === stamp) && servers.filter(({ active }) => active).length === 1;
  if (stamp !== undefined && !agrees) throw new Error('Invalid active server snapshot.');
  return servers;
};
