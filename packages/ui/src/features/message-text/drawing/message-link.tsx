/*
 * Draws an address as an anchor if the scope can open links and `safeBrowserUrl` accepts it, and
 * otherwise as a span with the same words and class. A press hands the address that came out of
 * that check, not the one passed in, to the scope.
 */
import { safeBrowserUrl } from '@tevu/contracts/external-links';
import { type JSX, Show } from 'solid-js';
import { cx } from '../../../cx.ts';
import { addMoreWords } from '../references/more-words.ts';
import type { Drawing } from './drawing.ts';

interface MessageLinkProps {
  readonly address: string;
  /**
   * Takes the place of the address in the words that `addMoreWords` gets.
   */
  readonly title?: string | undefined;
  readonly class?: string | undefined;
  readonly on: Drawing;
  readonly children: JSX.Element;
}

/** A link that the application opens; the page never follows it. An address that no browser may open leaves its words. */
export const MessageLink = (props: MessageLinkProps) => {
  // Null covers a still drawing, a scope without a handler and a refused address alike.
  const address = () => (props.on.isStill || !props.on.scope.onOpenLink ? null : safeBrowserUrl(props.address));
  // The default is prevented first, so the page stays even if there is no target. The middle
  // button needs its own listener because it fires `auxclick`, not `click`; other buttons keep
  // their behaviour.
  const open = (event: MouseEvent): void => {
    event.preventDefault();
    const target = address();
    if (target !== null) props.on.scope.onOpenLink?.(target);
  };
  return (
    <Show when={address()} fallback={<span class={props.class}>{props.children}</span>}>
      {(target) => (
        <a
          ref={(link) => addMoreWords(link, () => props.title ?? target())}
          class={cx('tevu-message-link', props.class)}
          href={target()}
          rel="noreferrer noopener"
          data-sound-open=""
          onClick={open}
          onAuxClick={(event) => event.button === 1 && open(event)}
        >
          {props.children}
        </a>
      )}
    </Show>
  );
};
