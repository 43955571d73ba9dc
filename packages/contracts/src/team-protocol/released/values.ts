/**
 * Value rules of the released protocol versions. They stand on no bound of the application: a released version never changes, so
 * every number here is final.
 */
import { clipText } from '../../clip-text.ts';
import {
  anyText,
  boolean,
  filled,
  finite,
  integer,
  matching,
  nullable,
  oneOf,
  prepared,
  type Rule,
  record,
  text,
  where,
} from '../../decoder-kit.ts';
import { isString } from '../../runtime-values.ts';

export const id: Rule<string> = filled(128);
/** Of an approval, a question or a takeover that waits for a person. */
export const waitingId: Rule<string | number> = {
  is: (value): value is string | number => id.is(value) || finite.is(value),
  read: (value) => (typeof value === 'number' ? finite.read(value) : id.read(value)),
};
/** A time that is compared as text and never parsed. */
export const timeText: Rule<string> = text(160);
export const timestamp: Rule<string> = where(timeText, (value) => !Number.isNaN(Date.parse(value)));
/** A longer text loses its end. */
export const clipped = (maximum: number): Rule<string> =>
  prepared(text(maximum), (value) => (isString(value) ? clipText(value, maximum) : value));
export const revision: Rule<number> = integer(0);
export const webAddress = (maximum: number): Rule<string> =>
  where(text(maximum), (value) => URL.canParse(value) && /^https?:$/.test(new URL(value).protocol));

export const effort = oneOf(['low', 'medium', 'high', 'xhigh', 'max']);
export const hue = oneOf([0, 30, 55, 100, 150, 185, 215, 245, 280, 320]);
export const seed: Rule<string> = matching(/^[a-z0-9:-]{1,128}$/);
export const deliveryStatus = oneOf(['queued', 'starting', 'running', 'completed', 'failed', 'interrupted', 'cancelled']);
export const queuePosition: Rule<number | null> = nullable(integer(1));

export const pageInfo = record({ hasOlder: boolean, olderCursor: nullable(anyText) });
