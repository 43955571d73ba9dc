/*
 * Lets the person pick one or more options and sends their ids as one response. The picked signal
 * starts with the preselected options, toggle changes it, and submit passes the ids to
 * sendUiBlockResponse, which calls onRespond only if they fit the spec. Once the block is frozen
 * the options and the button disappear, and the frame with its outcome remains.
 */
import { UI_CHOICE_VALUES_KEY } from '@tevu/contracts/ui-block-state';
import { UI_BLOCK_SUBMIT_ACTION_ID, type UiBlockSpec } from '@tevu/contracts/ui-blocks';
import { Button } from '@tevu/ui/button.tsx';
import { CheckIcon } from '@tevu/ui/icon.tsx';
import { Questionnaire } from '@tevu/ui/questionnaire.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, createUniqueId, For, Show } from 'solid-js';
import { isFrozen, isLocked, sendUiBlockResponse, type UiBlockProps } from './block-props.ts';
import { UiBlockCard } from './ui-block-card.tsx';

type ChoiceSpec = Extract<UiBlockSpec, { type: 'choice' }>;

/** One option out of several, or as many as the person likes. */
export const UiChoiceBlock = (props: UiBlockProps<ChoiceSpec>) => {
  const { t, sourceText } = useText();
  const name = createUniqueId();
  // The preselection is read once, so a later change of the spec does not overwrite what the
  // person has picked.
  const [picked, setPicked] = createSignal(props.spec.options.filter(({ selected }) => selected).map(({ id }) => id));
  // A single choice replaces the list, so picking the same option again keeps it. With multiple,
  // ['a'] becomes ['a', 'b'] after b and ['b'] after a once more, so the ids stand in the order of
  // picking, not in that of the options.
  const toggle = (id: string): void => {
    if (!props.spec.multiple) setPicked([id]);
    else setPicked((all) => (all.includes(id) ? all.filter((one) => one !== id) : [...all, id]));
  };
  const submit = (): void => {
    if (isLocked(props)) return;
    // The ids are sent as a list even for a single choice, which then holds one id.
    const response = { actionId: UI_BLOCK_SUBMIT_ACTION_ID, values: { [UI_CHOICE_VALUES_KEY]: picked() } };
    sendUiBlockResponse(props.spec, response, props.onRespond);
  };
  return (
    <UiBlockCard block={props} title={props.spec.title}>
      <Show when={!isFrozen(props)}>
        <Questionnaire.Choices role={props.spec.multiple ? 'group' : 'radiogroup'} aria-label={sourceText(props.spec.title)}>
          <For each={props.spec.options}>
            {(option) => (
              <Questionnaire.Choice
                name={name}
                value={option.id}
                multiple={props.spec.multiple}
                description={option.meta}
                checked={picked().includes(option.id)}
                disabled={isLocked(props)}
                onChange={toggle}
                hint={<CheckIcon class="question-option-check" />}
              >
                {sourceText(option.label)}
              </Questionnaire.Choice>
            )}
          </For>
        </Questionnaire.Choices>
        <div class="chat-card-actions">
          <Button disabled={isLocked(props) || picked().length === 0} onClick={submit}>
            {props.spec.submit === undefined ? t('uiBlock.form.submit') : sourceText(props.spec.submit)}
          </Button>
        </div>
      </Show>
    </UiBlockCard>
  );
};
