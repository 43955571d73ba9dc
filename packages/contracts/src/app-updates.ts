/** The application's own updates: their state for the settings, and the offer that the banner makes. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  fieldDecoder,
  finite,
  flag,
  nullable,
  oneOf,
  optional,
  prepared,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

export const APP_UPDATE_PHASES = [
  'idle',
  'checking',
  'upToDate',
  'available',
  'downloading',
  'verifying',
  'installing',
  'ready',
  'confirmRestart',
  'waitingForAgents',
  'restarting',
  'updated',
  'error',
] as const;
export const APP_UPDATE_ERRORS = ['network', 'feed', 'checksum', 'disk', 'permission', 'install'] as const;

const updateText = text(2048);
const status = record({
  phase: oneOf(APP_UPDATE_PHASES),
  error: nullable(oneOf(APP_UPDATE_ERRORS)),
  percent: nullable(count),
  currentVersion: updateText,
  /** When the last check ran, in milliseconds. */
  checkedAt: nullable(count),
  /** The version on offer. */
  version: nullable(updateText),
  notesUrl: nullable(updateText),
  /** The download goes on where an earlier one stopped. */
  resumed: boolean,
  /** What the disk lacks. */
  shortBytes: nullable(count),
  /** Agents at work, which a restart would stop. */
  agentsRunning: count,
  updatedFrom: nullable(updateText),
  /** Whether this installation can update itself. */
  supported: boolean,
});
export interface AppUpdateStatus extends TypeOf<typeof status> {}
export const decodeAppUpdateStatus: Decoder<AppUpdateStatus> = fieldDecoder<AppUpdateStatus>(status, 'Invalid update status.');

const offer = record({
  version: anyText,
  kind: oneOf(['restart', 'download']),
  state: oneOf(['ready', 'busy', 'failed', 'done', 'confirm', 'waiting']),
  /** The person asked to be reminded later. */
  later: flag,
  agentsRunning: optional(count),
  failure: optional(oneOf(['network', 'checksum', 'disk'])),
  shortBytes: optional(where(finite, (bytes) => bytes >= 0)),
  percent: optional(where(finite, (percent) => percent >= 0 && percent <= 100)),
});
export interface AppUpdateOffer extends TypeOf<typeof offer> {}
/** Only a full disk lacks bytes. */
const withoutStrayBytes = (value: unknown): unknown =>
  isDynamicRecord(value) && value.failure !== 'disk' ? { ...value, shortBytes: undefined } : value;
export const decodeAppUpdateOffer: Decoder<AppUpdateOffer | null> = decoder(
  nullable(prepared(offer as Rule<AppUpdateOffer>, withoutStrayBytes)),
  'Invalid update offer.',
);
