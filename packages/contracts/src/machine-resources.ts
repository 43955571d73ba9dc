/** How full the machine of a host is, and when its owner wants to know. */
import {
  count,
  type Decoder,
  decoder,
  identifier,
  integer,
  literal,
  nullable,
  oneOf,
  type Rule,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

export const MACHINE_METRICS = ['disk', 'memory', 'cpu'] as const;
export type MachineMetric = (typeof MACHINE_METRICS)[number];
const percent = integer(0, 100);

const metrics = record({
  diskUsedBytes: nullable(count),
  diskFreeBytes: nullable(count),
  diskTotalBytes: nullable(count),
  memoryAvailableBytes: nullable(count),
  memoryTotalBytes: nullable(count),
  cpuPercent: nullable(percent),
  /** The processor capacity that the host may use, in thousandths of a core. */
  cpuMillicores: count,
  checkedAt: text(64),
});
/** What the system cannot tell is null. */
export interface MachineMetrics extends TypeOf<typeof metrics> {}
export const machineMetrics: Rule<MachineMetrics> = metrics;
export const decodeMachineMetrics: Decoder<MachineMetrics> = decoder(machineMetrics, 'Invalid machine metrics.');

/** The used part of the whole from 0 to 1, or null where it is unknown. */
const ratio = (used: number, whole: number): number | null => (whole > 0 ? Math.min(1, Math.max(0, used / whole)) : null);
export const machineMetricRatio = (reading: MachineMetrics, metric: MachineMetric): number | null => {
  if (metric === 'cpu') return reading.cpuPercent === null ? null : reading.cpuPercent / 100;
  if (metric === 'disk') {
    const { diskUsedBytes: used, diskFreeBytes: free } = reading;
    // A part of the disk may be neither used nor free for the person, so its size is left out.
    return used === null || free === null ? null : ratio(used, used + free);
  }
  const { memoryAvailableBytes: available, memoryTotalBytes: total } = reading;
  return available === null || total === null ? null : ratio(total - available, total);
};

/** The percentages at which an alert may be set. */
export const MACHINE_ALERT_LEVELS = { minimum: 50, maximum: 95 } as const;
const level = integer(MACHINE_ALERT_LEVELS.minimum, MACHINE_ALERT_LEVELS.maximum);
const alerts = record({
  diskPercent: level,
  memoryPercent: level,
  cpuPercent: level,
  /** The member whose devices get the alerts. */
  responsibleMemberId: nullable(identifier),
});
export interface MachineAlertSettings extends TypeOf<typeof alerts> {}
export const DEFAULT_MACHINE_ALERT_SETTINGS: MachineAlertSettings = {
  diskPercent: 90,
  memoryPercent: 90,
  cpuPercent: 90,
  responsibleMemberId: null,
};
export const decodeMachineAlertSettings: Decoder<MachineAlertSettings> = decoder<MachineAlertSettings>(
  alerts,
  'Invalid machine alert settings.',
);

const alert = record({
  type: literal('machine-alert'),
  /** The same for every report of one alert. */
  alertId: identifier,
  metric: oneOf(MACHINE_METRICS),
  percent,
  level: percent,
});
export interface MachineAlertEvent extends TypeOf<typeof alert> {}
const decodeAlert: Decoder<MachineAlertEvent> = decoder<MachineAlertEvent>(alert, 'Invalid machine alert event.');
/** Null for every other event; a malformed alert fails and never passes as something else. */
export const machineAlertEvent = (value: unknown): MachineAlertEvent | null =>
  isDynamicRecord(value) && value.type === 'machine-alert' ? decodeAlert(value) : null;
