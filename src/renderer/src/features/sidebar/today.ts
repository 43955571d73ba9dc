import { createRoot, createSignal } from 'solid-js';

const DAY_MS = 24 * 60 * 60 * 1000;

/** The day that it is: what shows the hour of today shows the date of it tomorrow. */
export const today = createRoot(() => {
  const [date, setDate] = createSignal(new Date());
  const wait = (): void => {
    const now = new Date();
    const midnight = new Date(now).setHours(24, 0, 0, 0);
    setTimeout(
      () => {
        setDate(new Date());
        wait();
      },
      Math.min(midnight - now.getTime(), DAY_MS),
    );
  };
  wait();
  return date;
});
