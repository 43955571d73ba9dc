/** The lines between the messages of a chat that say when it went on. Days are those of the reader's clock. */
import type { Format } from '@tevu/i18n/format';
import type { TextValue } from '@tevu/ui/text.tsx';
import { formatMessageTime } from '../../model/message-projection.ts';

const DAY_MS = 86_400_000;
/** After so long a silence on the same day, the time stands above the next message. */
const TURN_PAUSE_MS = 30 * 60_000;
/** What one author says within it belongs together. */
const GROUPING_WINDOW_MS = 5 * 60_000;

/** Days since an arbitrary one. Midnights can lie 23 or 25 hours apart. */
const dayOf = (time: number): number => {
  const date = new Date(time);
  return Date.UTC(date.getFullYear(), date.getMonth(), date.getDate()) / DAY_MS;
};

export const isNewDay = (before: string, after: string): boolean => {
  const [one, other] = [Date.parse(before), Date.parse(after)];
  return Number.isFinite(one) && Number.isFinite(other) && dayOf(one) !== dayOf(other);
};

/** False when a time cannot be read. */
export const withinGroupingWindow = (before: string, after: string): boolean =>
  Date.parse(after) - Date.parse(before) <= GROUPING_WINDOW_MS;

export interface MarkOptions {
  readonly now?: number;
  readonly t: TextValue['t'];
  readonly format: Format;
}

/** Above the first message of each day. Null also when the day is not known. */
export const dayMarkerLabel = (before: string | undefined, createdAt: string, options: MarkOptions): string | null => {
  const { now = Date.now(), t, format } = options;
  const at = Date.parse(createdAt);
  const last = Date.parse(before ?? '');
  if (Number.isNaN(at) || (Number.isFinite(last) && dayOf(last) === dayOf(at))) return null;
  const time = formatMessageTime(createdAt, format);
  const age = dayOf(now) - dayOf(at);
  if (age === 0) return t('chat.day.today', { time });
  if (age === 1) return t('chat.day.yesterday', { time });
  return t('chat.day.date', { date: format.date(at, { weekday: 'short', month: 'short', day: 'numeric' }), time });
};

/** Above a message that follows a long silence. */
export const pauseMarkerLabel = (before: string | undefined, createdAt: string, { format }: MarkOptions): string | null =>
  Date.parse(createdAt) - Date.parse(before ?? '') > TURN_PAUSE_MS ? formatMessageTime(createdAt, format) : null;
