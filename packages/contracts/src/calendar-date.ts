/** A day of the calendar, written YYYY-MM-DD. */
export const isCalendarDate = (value: unknown): value is string => {
  const parts = typeof value === 'string' ? /^(\d{4})-(\d{2})-(\d{2})$/.exec(value) : null;
  if (!parts) return false;
  const [year, month, day] = parts.slice(1).map(Number) as [number, number, number];
  const date = new Date(0);
  // `Date.UTC` would take the year 0050 for 1950; this setter keeps it.
  date.setUTCFullYear(year, month - 1, day);
  // 2023-02-30 rolls over to 2 March, so the month differs and it is refused.
  return date.getUTCFullYear() === year && date.getUTCMonth() === month - 1 && date.getUTCDate() === day;
};
