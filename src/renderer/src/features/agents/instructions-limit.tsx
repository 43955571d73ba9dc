import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import './instructions-limit.css';

const LIMIT = INPUT_LIMITS.agentDescription;
/** From here on the count shows. */
const NEAR = LIMIT * 0.9;

/** Nothing that a person types is cut: they shorten it themselves. */
export const instructionsTooLong = (text: string): boolean => text.length > LIMIT;

/** Stands under a field for instructions, and speaks up when they get long. */
export const InstructionsLimit = (props: { readonly text: string }) => {
  const { t, format } = useText();
  return (
    <Show when={props.text.length >= NEAR}>
      <div class="instructions-limit" data-too-long={instructionsTooLong(props.text) ? '' : undefined}>
        {t('agent.instructions.length', { length: format.number(props.text.length), limit: format.number(LIMIT) })}
        <Show when={instructionsTooLong(props.text)}>
          <span role="alert">{t('agent.instructions.tooLong', { limit: format.number(LIMIT) })}</span>
        </Show>
      </div>
    </Show>
  );
};
