/*
 * Gives the messages one shared context menu. A right click, or the event that openMessageMenu()
 * sends from a button, bubbles to the trigger, where choose() looks up the message and stores it
 * in a signal. The entries are drawn from that message and from the rights, pins and retry of the
 * chat view. Without a message the trigger is disabled.
 */
import { CopyIcon, HeartIcon, PinIcon, ReplyIcon, RotateCcwIcon } from '@tevu/ui/icon.tsx';
import { ContextMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, For, type ParentProps, Show } from 'solid-js';
import { useComposers } from '../../../composer/composers-context.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import { useChatView } from '../chat-view.ts';
import { copyMessage } from './copy-message.ts';
import { REACTIONS, useReact } from './reactions.tsx';

/**
 * Tells whether the pointer is on marked text. The rectangles of the selection are tested one by
 * one, in the same viewport coordinates as the event, because a single box around several lines
 * would also take in places where nothing is marked.
 */
const isInSelection = ({ clientX, clientY }: MouseEvent): boolean => {
  const selection = document.getSelection();
  // A selection without a range counts as collapsed, so this test also keeps getRangeAt(0) from
  // throwing.
  if (!selection || selection.isCollapsed) return false;
  return [...selection.getRangeAt(0).getClientRects()].some(
    ({ left, right, top, bottom }) => clientX >= left && clientX <= right && clientY >= top && clientY <= bottom,
  );
};

/** At a control in the row. */
export const openMessageMenu = (control: HTMLElement): void => {
  // The lower left corner of the control becomes the pointer's position, so the menu opens below
  // the button and not at the mouse.
  const { left: clientX, bottom: clientY } = control.getBoundingClientRect();
  // The event must bubble to reach the trigger around the messages. Being made by script it has
  // isTrusted false, by which choose() knows that the system's menu is not wanted.
  control.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY }));
};

/** Around the messages: what can be done with the one under the pointer, or with the one that has the focus. */
export const MessageMenu = (props: ParentProps) => {
  const { t, errorMessage } = useText();
  const { pins, rights, target, timeline, retry } = useChatView();
  const react = useReact();
  const { replyTo } = useComposers();
  const [row, setRow] = createSignal<AgentMessage | null>(null);

  // Sets the row anew for each event, to null as well, so that no message from an earlier click is
  // left over.
  const choose = (event: MouseEvent): void => {
    // The target is the innermost element under the pointer, or the button that sent the event.
    // The search therefore goes upwards to the row, and finds none in the space between rows.
    const place = event.target as Element;
    const id = place.closest<HTMLElement>('.tevu-message-row')?.dataset.chatSearchMessage;
    // The system's menu knows more about words, links and fields.
    const isForSystem = event.isTrusted && (event.shiftKey || place.closest('a[href], input, textarea') || isInSelection(event));
    // An id that the timeline no longer has gives null, like a click beside the rows. With Shift
    // held, a real right click on a message gives null too.
    setRow(isForSystem || id === undefined ? null : (timeline.rows().find((one) => one.id === id) ?? null));
  };
  const copy = (message: AgentMessage): void =>
    void copyMessage(message).catch((failure) => toast.error(errorMessage(failure, t('app.clipboard.copyFailed'))));

  // Reply waits until the menu has closed, while the other entries act at once. retry.again()
  // takes no message: its entry shows only for the answer that canRetry() accepts, and it repeats
  // the offer that stands when it is chosen.
  return (
    <ContextMenu>
      <ContextMenu.Trigger class="message-menu-area" disabled={row() === null} onContextMenu={choose}>
        {props.children}
      </ContextMenu.Trigger>
      <ContextMenu.Content aria-label={t('chat.actions.more')}>
        <Show when={row()}>
          {(message) => (
            <>
              <Show when={rights.reply}>
                <ContextMenu.Item icon={<ReplyIcon />} onSelectAfterClose={() => replyTo(target, message().id)}>
                  {t('chat.actions.reply')}
                </ContextMenu.Item>
              </Show>
              <Show when={rights.copy}>
                <ContextMenu.Item icon={<CopyIcon />} onSelect={() => copy(message())}>
                  {t('chat.actions.copy')}
                </ContextMenu.Item>
              </Show>
              <Show when={rights.react}>
                <ContextMenu.Sub>
                  <ContextMenu.SubTrigger icon={<HeartIcon />}>{t('chat.actions.react')}</ContextMenu.SubTrigger>
                  <ContextMenu.SubContent>
                    <For each={REACTIONS}>
                      {(emoji) => <ContextMenu.Item onSelect={() => react(message(), emoji)}>{emoji}</ContextMenu.Item>}
                    </For>
                  </ContextMenu.SubContent>
                </ContextMenu.Sub>
              </Show>
              <Show when={pins.canPin()}>
                <ContextMenu.Item icon={<PinIcon />} onSelect={() => pins.toggle(message())}>
                  {t(pins.isPinned(message().id) ? 'chat.actions.unpin' : 'chat.actions.pin')}
                </ContextMenu.Item>
              </Show>
              <Show when={retry.canRetry(message())}>
                <ContextMenu.Item icon={<RotateCcwIcon />} onSelect={() => void retry.again()}>
                  {t('chat.actions.retry')}
                </ContextMenu.Item>
              </Show>
            </>
          )}
        </Show>
      </ContextMenu.Content>
    </ContextMenu>
  );
};
