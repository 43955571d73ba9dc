import { onDropped } from '@tevu/contracts/decoder-kit';
import type { Logger } from '../logger.ts';

const REPORT_DELAY_MS = 1000;

/** Tells the log of entries that decoders left out of a list or record: what they were and how many, never what they held. */
export const logDroppedEntries = (logger: Logger): void => {
  const counts = new Map<string, number>();
  const report = (): void => {
    for (const [entry, count] of counts) logger.warn('Left out entries that could not be read.', { entry, count });
    counts.clear();
  };
  onDropped((label) => {
    if (counts.size === 0) setTimeout(report, REPORT_DELAY_MS).unref();
    counts.set(label, (counts.get(label) ?? 0) + 1);
  });
};
