import { Button } from '@tevu/ui/button.tsx';
import { TrashIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import type { AgentMaking } from './agent-making.ts';

/** For an agent that the person no longer wants to make. */
export const DiscardAgent = (props: { readonly making: AgentMaking; readonly disabled?: boolean }) => {
  const { t } = useText();
  return (
    <Show when={props.making.isBegun()}>
      <Button variant="ghost" disabled={props.disabled} onClick={() => void props.making.discard()}>
        <TrashIcon />
        {t('agent.setup.discard')}
      </Button>
    </Show>
  );
};
