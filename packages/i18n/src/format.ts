import type { Locale } from '@tevu/contracts/app-language';
import { translateFor } from './translate-for.ts';

export interface Format {
  readonly locale: Locale;
  readonly number: (value: number, options?: Intl.NumberFormatOptions) => string;
  /** A short form such as "12K". */
  readonly compact: (value: number) => string;
  /** A fraction as a percentage: 1 is 100 %. */
  readonly percent: (value: number, options?: Intl.NumberFormatOptions) => string;
  readonly currencyUsd: (value: number, options?: Intl.NumberFormatOptions) => string;
  readonly date: (value: Date | number, options?: Intl.DateTimeFormatOptions) => string;
  readonly hour12: boolean;
  readonly list: (items: readonly string[]) => string;
  readonly fileSize: (bytes: number) => string;
}

/** Formatters are slow to make, and a list screen writes one date per row. */
const cached = <Value>(): ((key: string, make: () => Value) => Value) => {
  const values = new Map<string, Value>();
  return (key, make) => {
    let value = values.get(key);
    if (value === undefined) {
      value = make();
      values.set(key, value);
    }
    return value;
  };
};
const numberFormats = cached<Intl.NumberFormat>();
const dateFormats = cached<Intl.DateTimeFormat>();
const formats = cached<Format>();

const numberFormat = (locale: string, options: Intl.NumberFormatOptions = {}): Intl.NumberFormat =>
  numberFormats(`${locale}\0${JSON.stringify(options)}`, () => new Intl.NumberFormat(locale, options));

/** A formatter is bound to the time zone in force when it is made, so the offset is part of its key. */
const dateFormat = (locale: string, options: Intl.DateTimeFormatOptions = {}): Intl.DateTimeFormat =>
  dateFormats(
    `${locale}\0${new Date().getTimezoneOffset()}\0${JSON.stringify(options)}`,
    () => new Intl.DateTimeFormat(locale, options),
  );

const usesHour12 = (locale: string): boolean =>
  dateFormat(locale, { hour: 'numeric', timeZone: 'UTC' }).resolvedOptions().hour12 ?? true;

const UNITS = ['bytes', 'kilobytes', 'megabytes', 'gigabytes', 'terabytes'] as const;

/** The words follow the interface language, numbers and dates the conventions of `conventions` (see `formatLocale`). */
export const createFormat = (locale: Locale, conventions: string = locale): Format =>
  formats(`${locale}\0${conventions}`, () => {
    const translate = translateFor(locale);
    const lists = new Intl.ListFormat(locale, { type: 'conjunction', style: 'long' });
    const number: Format['number'] = (value, options) => numberFormat(conventions, options).format(value);
    return {
      locale,
      number,
      compact: (value) => numberFormat(locale, { notation: 'compact', maximumFractionDigits: 1 }).format(value),
      percent: (value, options) => number(value, { ...options, style: 'percent' }),
      currencyUsd: (value, options) => number(value, { ...options, style: 'currency', currency: 'USD' }),
      // Times come from peers, and the platform throws on one that it cannot read.
      date: (value, options) => (Number.isNaN(Number(value)) ? '' : dateFormat(conventions, options).format(value)),
      hour12: usesHour12(conventions),
      list: (items) => lists.format(items),
      fileSize: (bytes) => {
        const step = UNITS.findLastIndex((_unit, index) => index === 0 || bytes >= 1024 ** index);
        const size = bytes / 1024 ** step;
        const digits = { minimumFractionDigits: 1, maximumFractionDigits: 1, useGrouping: false };
        return translate(`format.fileSize.${UNITS[step]!}`, { size: step < 2 ? Math.round(size) : number(size, digits) });
      },
    };
  });
