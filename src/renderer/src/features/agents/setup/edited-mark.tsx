import { LabelTooltip, LabelTooltipTrigger } from '@tevu/ui/label-tooltip.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';

/** A dot at the label of a field that the person changed: a new draft leaves it alone. */
export const EditedMark = (props: { readonly when: boolean }) => {
  const { t } = useText();
  return (
    <Show when={props.when}>
      <LabelTooltip content={t('agent.prompt.editedMark')}>
        <LabelTooltipTrigger as="span" class="agent-edited-mark" role="img" aria-label={t('agent.prompt.editedMark')} />
      </LabelTooltip>
    </Show>
  );
};
