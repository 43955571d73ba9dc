/*
 * Draws the pins of the current chat as a list of which the newest stands alone until the reader
 * opens the rest. Each entry can be clicked to bring its message into view, and has a button to
 * unpin it. The entry prefers the loaded message when that holds a plan, and otherwise falls back
 * to the preview stored with the pin.
 */
import type { MessagePin } from '@tevu/contracts/conversation-snapshot';
import { Button } from '@tevu/ui/button.tsx';
import { FadedScroll } from '@tevu/ui/features/message-list/faded-scroll.tsx';
import { PinIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, Show } from 'solid-js';
import { plainRecord } from '../../model/stored-record.ts';
import { useUiErrors } from '../../ui-errors-context.tsx';
import { useChatView } from '../chat-view.ts';
import { flash } from '../jumps/flash.ts';
import { TaskLine } from '../messages/task-list.tsx';
import './pinned-messages.css';

const Pin = (props: { pin: MessagePin }) => {
  const { t } = useText();
  const { chat, jumps, pins, target } = useChatView();
  const { appendUiError } = useUiErrors();
  // Undefined while the pinned message is not among the loaded ones. The stored preview is then
  // all there is to draw.
  const row = createMemo(() => chat.messages.find((one) => plainRecord(one).id === props.pin.messageId));
  // Reveal may find nothing, and then nothing flashes. The failure handler is the second argument
  // of then, so it covers the loading but not an error thrown by flash.
  const show = (): void =>
    void jumps.reveal(props.pin.messageId).then(
      (found) => found && flash(found),
      (failure) => appendUiError(target, failure, t('app.errorStatus.messageLoad')),
    );
  return (
    <li class="pinned-message">
      <button type="button" class="pinned-message-words" data-sound-navigate="" onClick={show}>
        <Show
          when={row()?.plan}
          fallback={
            <>
              <PinIcon size="sm" />
              <span>{props.pin.preview || t('chat.pins.unnamed')}</span>
            </>
          }
        >
          {(plan) => <TaskLine plan={plan()} />}
        </Show>
      </button>
      <IconButton size="icon-sm" label={t('chat.actions.unpin')} onClick={() => pins.unpin(props.pin.messageId)}>
        <XIcon />
      </IconButton>
    </li>
  );
};

/** Above the chat: the last one, and the others when they are asked for. */
export const PinnedMessages = () => {
  const { t } = useText();
  const { pins } = useChatView();
  const [isOpen, setOpen] = createSignal(false);
  // Pins come oldest first. toReversed makes a copy, where reverse would change the array held by
  // the signal.
  const newestFirst = createMemo(() => pins.all().toReversed());
  // With three pins this is 2, open or closed, so the button stays to close the list again. It is
  // -1 without pins, but then the outer Show draws nothing.
  const others = (): number => newestFirst().length - 1;
  return (
    <Show when={newestFirst().length > 0}>
      <section class="pinned-messages" aria-label={t('chat.pins.label')}>
        <FadedScroll class="pinned-messages-list">
          <ul>
            <For each={isOpen() ? newestFirst() : newestFirst().slice(0, 1)}>{(pin) => <Pin pin={pin} />}</For>
          </ul>
        </FadedScroll>
        <Show when={others() > 0}>
          <Button variant="ghost" size="sm" aria-expanded={isOpen()} onClick={() => setOpen(!isOpen())}>
            {isOpen() ? t('chat.pins.fewer') : t('chat.pins.more', { count: others() })}
          </Button>
        </Show>
      </section>
    </Show>
  );
};
