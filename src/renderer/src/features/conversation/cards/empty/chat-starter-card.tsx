/*
 * Draws a starter as a button with an icon, a label and, when given, a hint that assistive
 * technology gets as the description.
 */
import { Button } from '@tevu/ui/button.tsx';
import { cx } from '@tevu/ui/cx.ts';
import type { Icon } from '@tevu/ui/glyph.tsx';
import { createUniqueId, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';

interface ChatStarterCardProps {
  readonly icon: Icon;
  readonly label: string;
  readonly hint?: string | undefined;
  /** It makes something, such as a routine. */
  readonly create?: boolean | undefined;
  readonly onClick: () => void;
}

/** One way to begin. */
export const ChatStarterCard = (props: ChatStarterCardProps) => {
  // Several cards stand on one page, so each needs its own ids. Pointing at the label alone keeps
  // the hint out of the button's name.
  const id = createUniqueId();
  return (
    <Button
      variant="secondary"
      size="sm"
      class={cx('agent-chat-empty-starter', props.create && 'agent-chat-empty-create')}
      aria-labelledby={`${id}-label`}
      aria-describedby={props.hint ? `${id}-hint` : undefined}
      onClick={props.onClick}
    >
      <Dynamic component={props.icon} />
      <span id={`${id}-label`}>{props.label}</span>
      <Show when={props.hint}>
        <span id={`${id}-hint`} class="agent-chat-empty-hint">
          {props.hint}
        </span>
      </Show>
    </Button>
  );
};
