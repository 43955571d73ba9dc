import { ProviderLogo } from '@tevu/brand/provider-logo.tsx';
import type { ProviderRef } from '@tevu/contracts/agents';
import { createSignal, type JSX, Show } from 'solid-js';
import { cx } from '../../cx.ts';
import { SlidersHorizontalIcon } from '../../icon.tsx';
import { useText } from '../../text.tsx';
import './message-row.css';

/** What an answer was made with. */
export interface AnswerMeta {
  readonly provider: ProviderRef;
  /** As people read it. */
  readonly model: string;
  /** The agent program; empty when there is nothing to say about it. */
  readonly program: string;
  /** A program or a model that the person added: there is no logo of it. */
  readonly isCustom: boolean;
}

export interface MessageRowProps {
  readonly messageId: string;
  /** The person's own messages stand at the end side, and name nobody. */
  readonly isOwn: boolean;
  readonly authorName: string;
  /** It was said just now, and rises into its place. */
  readonly isNew?: boolean | undefined;
  readonly face?: JSX.Element;
  /** False for what one author says right after something else. */
  readonly showsAuthor?: boolean | undefined;
  readonly onOpenAuthor?: (() => void) | undefined;
  readonly time?: JSX.Element;
  readonly answerMeta?: AnswerMeta | undefined;
  /** Behind the name and what the answer was made with. */
  readonly meta?: JSX.Element;
  /** What can be done with the message. Drawn while the pointer or the focus is in the row. */
  readonly actions?: (() => JSX.Element) | undefined;
  /** What came of it, such as an interruption. */
  readonly note?: JSX.Element;
  readonly class?: string | undefined;
  readonly style?: JSX.CSSProperties | undefined;
  /** What was said: `MessageBody`, and whatever stands above it. */
  readonly children: JSX.Element;
}

const Meta = (props: { meta: AnswerMeta }) => {
  const { t } = useText();
  return (
    <span class="tevu-message-meta">
      <Show when={!props.meta.isCustom} fallback={<SlidersHorizontalIcon size="xs" />}>
        <span data-provider={props.meta.provider}>
          <ProviderLogo provider={props.meta.provider} />
        </span>
      </Show>
      {props.meta.program === ''
        ? props.meta.model
        : t('chat.message.meta', { model: props.meta.model, cli: props.meta.program })}
    </span>
  );
};

/** One message of a chat: who said it, when, and with what. */
export const MessageRow = (props: MessageRowProps) => {
  const { t } = useText();
  const [isPointed, setPointed] = createSignal(false);
  const [isFocused, setFocused] = createSignal(false);
  const showsAuthor = () => !props.isOwn && props.showsAuthor !== false;
  return (
    <article
      class={cx('tevu-message-row', props.class)}
      style={props.style}
      data-author={props.isOwn ? 'user' : 'assistant'}
      data-continued={props.showsAuthor === false ? '' : undefined}
      data-new={props.isNew ? '' : undefined}
      data-chat-search-message={props.messageId}
      aria-label={t('chat.row.label', { name: props.authorName })}
      tabIndex={-1}
      onPointerEnter={() => setPointed(true)}
      onPointerLeave={() => setPointed(false)}
      onFocusIn={() => setFocused(true)}
      onFocusOut={({ currentTarget, relatedTarget }) => setFocused(currentTarget.contains(relatedTarget as Node | null))}
    >
      <Show when={showsAuthor()}>
        <div class="tevu-message-face">{props.face}</div>
        <header class="tevu-message-head">
          <Show when={props.onOpenAuthor} fallback={<b>{props.authorName}</b>}>
            {(open) => (
              <button type="button" class="tevu-message-name" onClick={() => open()()}>
                {props.authorName}
              </button>
            )}
          </Show>
          {props.time}
          <Show when={props.answerMeta}>{(meta) => <Meta meta={meta()} />}</Show>
          {props.meta}
        </header>
      </Show>
      {props.children}
      <Show when={props.note}>
        <div class="tevu-message-note">{props.note}</div>
      </Show>
      <Show when={(isPointed() || isFocused()) && props.actions}>
        {(actions) => <div class="tevu-message-actions">{actions()()}</div>}
      </Show>
    </article>
  );
};
