/*
 * Wraps a waiting card's content in a labelled group and hands its element first to the press
 * guard, then to the caller's ref.
 */
import { cx } from '@tevu/ui/cx.ts';
import { Card } from '@tevu/ui/surface.tsx';
import type { JSX } from 'solid-js';
import './chat-card.css';
import { guardPresses } from './press-guard.ts';

interface ChatCardProps {
  readonly label: string;
  readonly class?: string | undefined;
  readonly ref?: ((card: HTMLElement) => void) | undefined;
  /** It has its answer. */
  readonly isSettled?: boolean | undefined;
  readonly children: JSX.Element;
}

/** Something that waits for the person's answer. */
export const ChatCard = (props: ChatCardProps) => (
  <Card
    ref={(card) => {
      // Checked once, as the element is made; a card that settles later does not come through here
      // again.
      if (!props.isSettled) guardPresses(card);
      props.ref?.(card);
    }}
    role="group"
    class={cx('chat-card', props.class)}
    data-settled={props.isSettled ? '' : undefined}
    aria-label={props.label}
  >
    {props.children}
  </Card>
);
