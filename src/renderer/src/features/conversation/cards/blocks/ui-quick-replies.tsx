import { UI_BLOCK_LIMITS, UI_BLOCK_TEXT_ACTION_ID, type UiBlockSpec } from '@tevu/contracts/ui-blocks';
import { Button } from '@tevu/ui/button.tsx';
import { ArrowUpIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, Show } from 'solid-js';
import { isFrozen, isLocked, sendUiBlockResponse, type UiBlockProps } from './block-props.ts';
import { UiBlockCard } from './ui-block-card.tsx';

type RepliesSpec = Extract<UiBlockSpec, { type: 'quick_replies' }>;

/** Ready answers, and perhaps a field for another one. */
export const UiQuickReplies = (props: UiBlockProps<RepliesSpec>) => {
  const { t, sourceText } = useText();
  const [words, setWords] = createSignal('');
  const sendWords = (event: SubmitEvent): void => {
    event.preventDefault();
    const text = words().trim();
    if (isLocked(props) || text === '') return;
    sendUiBlockResponse(props.spec, { actionId: UI_BLOCK_TEXT_ACTION_ID, text }, props.onRespond);
  };
  return (
    <UiBlockCard block={props} title={props.spec.title}>
      <Show when={!isFrozen(props)}>
        <div class="ui-block-replies">
          <For each={props.spec.options}>
            {({ id, label }) => (
              <Button
                variant="secondary"
                disabled={isLocked(props)}
                onClick={() => sendUiBlockResponse(props.spec, { actionId: id }, props.onRespond)}
              >
                {sourceText(label)}
              </Button>
            )}
          </For>
        </div>
        <Show when={props.spec.allowText}>
          <form class="question-answer" onSubmit={sendWords}>
            <Input
              class="question-words"
              aria-label={t('prompt.customPlaceholder')}
              placeholder={t('prompt.customPlaceholder')}
              maxLength={UI_BLOCK_LIMITS.fieldValue}
              disabled={isLocked(props)}
              value={words()}
              onValueChange={setWords}
            />
            <IconButton
              type="submit"
              size="icon-sm"
              class="question-submit"
              label={t('prompt.question.submitAnswer')}
              disabled={isLocked(props) || words().trim() === ''}
            >
              <ArrowUpIcon />
            </IconButton>
          </form>
        </Show>
      </Show>
    </UiBlockCard>
  );
};
