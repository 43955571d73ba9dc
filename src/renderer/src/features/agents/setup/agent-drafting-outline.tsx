import { Button } from '@tevu/ui/button.tsx';
import { Skeleton } from '@tevu/ui/surface.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, onCleanup, Show } from 'solid-js';

/** From here on the person hears that it takes longer. */
const SLOW_SECONDS = 15;

export const formatDraftTime = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;

/** The outline of the profile that is being written. */
export const AgentDraftingOutline = (props: { readonly onCancel: () => void }) => {
  const { t } = useText();
  const [seconds, setSeconds] = createSignal(0);
  const started = performance.now();
  const clock = setInterval(() => setSeconds(Math.floor((performance.now() - started) / 1000)), 250);
  onCleanup(() => clearInterval(clock));
  return (
    <div class="agent-review" aria-busy="true">
      <div class="agent-choices agent-choices-even">
        <Skeleton />
        <Skeleton />
      </div>
      <Skeleton class="agent-drafting-instructions" />
      <div class="agent-choices agent-choices-even">
        <Skeleton />
        <Skeleton />
      </div>
      <div class="agent-setup-actions">
        <Button ref={(element) => queueMicrotask(() => element.focus())} variant="secondary" onClick={() => props.onCancel()}>
          {t('common.cancel')}
        </Button>
        <span class="agent-drafting-time">{formatDraftTime(seconds())}</span>
        <Show when={seconds() >= SLOW_SECONDS}>
          <span role="status">{t('agent.prompt.slow')}</span>
        </Show>
      </div>
    </div>
  );
};
