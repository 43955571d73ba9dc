import { For, type JSX, onMount } from 'solid-js';
import { cx } from '../../cx.ts';
import type { MessageList as List } from './create-message-list.ts';
import './message-list.css';

export interface MessageListProps<Row extends object> {
  /** From `createMessageList`. */
  readonly list: List<Row>;
  readonly label: string;
  readonly class?: string | undefined;
  readonly children: (row: Row) => JSX.Element;
  /** Above the first row. */
  readonly before?: JSX.Element;
  /** Below the last one. */
  readonly after?: JSX.Element;
  /** Below that, at the very end. When it goes, the chat comes down into its room. */
  readonly atEnd?: JSX.Element;
}

/** A chat that stands at its end. */
export const MessageList = <Row extends object>(props: MessageListProps<Row>) => {
  let view!: HTMLElement;
  let content!: HTMLDivElement;
  let ending!: HTMLDivElement;
  let last!: HTMLDivElement;
  onMount(() => props.list.bind({ view, content, ending, last }));
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: whoever has no mouse scrolls it with the keys.
    <section ref={view} class={cx('tevu-message-list', props.class)} aria-label={props.label} tabIndex={0}>
      <div class="tevu-message-list-column">
        <div ref={content}>
          <div class="tevu-message-list-room">{props.before}</div>
          <div class="tevu-message-list-room" style={{ height: `${props.list.stretch().above}px` }} />
          <For each={props.list.drawnRows()}>
            {(row) => (
              <div class="virtual-chat-row" ref={(element) => props.list.bindRow(element, row)}>
                {props.children(row)}
              </div>
            )}
          </For>
          <div class="tevu-message-list-room" style={{ height: `${props.list.stretch().below}px` }} />
          <div ref={ending} class="tevu-message-list-ending">
            {props.after}
          </div>
          <div ref={last} class="tevu-message-list-ending">
            {props.atEnd}
          </div>
        </div>
        <div style={{ height: `${props.list.endRoom()}px` }} />
      </div>
    </section>
  );
};
