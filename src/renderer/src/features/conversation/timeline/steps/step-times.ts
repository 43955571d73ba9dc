import { useText } from '@tevu/ui/text.tsx';
import { type Accessor, createEffect, createSignal, onCleanup } from 'solid-js';

/** How long something took, as people say it: "12s", "1m 05s". */
export const useDuration = (): ((milliseconds: number) => string) => {
  const { t } = useText();
  return (milliseconds) => {
    const seconds = Math.floor(Math.max(0, milliseconds) / 1000);
    return seconds < 60
      ? t('chat.subagents.seconds', { seconds })
      : t('chat.subagents.minutes', { minutes: Math.floor(seconds / 60), seconds: String(seconds % 60).padStart(2, '0') });
  };
};

/** The milliseconds since a moment, while there is one. */
export const createElapsed = (since: Accessor<number | undefined>): Accessor<number> => {
  const [elapsed, setElapsed] = createSignal(0);
  createEffect(() => {
    const start = since();
    const tick = (): number => setElapsed(start === undefined ? 0 : Math.max(0, Date.now() - start));
    tick();
    if (start === undefined) return;
    const timer = setInterval(tick, 1000);
    onCleanup(() => clearInterval(timer));
  });
  return elapsed;
};
