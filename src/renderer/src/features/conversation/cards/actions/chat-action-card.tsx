import { Button } from '@tevu/ui/button.tsx';
import { cx } from '@tevu/ui/cx.ts';
import { CheckIcon, ChevronRightIcon, TriangleExclamationPointIcon } from '@tevu/ui/icon.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { Card } from '@tevu/ui/surface.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createUniqueId, type JSX, Match, Show, Switch } from 'solid-js';
import './chat-action-card.css';

export type ChatActionStatus =
  | { readonly kind: 'note'; readonly text: string; readonly action?: { readonly label: string; readonly onClick: () => void } }
  | { readonly kind: 'busy' | 'done' | 'error'; readonly text: string };

interface ChatActionCardProps {
  readonly icon: JSX.Element;
  /** What happened, above the title. */
  readonly eyebrow: string;
  readonly title: string;
  readonly onOpen?: (() => void) | undefined;
  readonly openLabel?: string | undefined;
  /** The thing that the card stands for is gone. */
  readonly removed?: boolean | undefined;
  readonly status?: ChatActionStatus | undefined;
  readonly class?: string | undefined;
  readonly ref?: ((card: HTMLElement) => void) | undefined;
  readonly children?: JSX.Element;
}

/** Something that an agent made or changed, and that the person may want to act on. */
export const ChatActionCard = (props: ChatActionCardProps) => {
  const { t } = useText();
  const id = createUniqueId();
  return (
    <Card
      ref={(card) => props.ref?.(card)}
      role="region"
      aria-labelledby={id}
      class={cx('chat-action-card', props.removed && 'chat-action-card-removed', props.class)}
    >
      <div class="chat-action-card-head">
        {props.icon}
        <div class="chat-action-card-words">
          <p class="chat-card-hint">{props.eyebrow}</p>
          <h3 id={id}>{props.title}</h3>
        </div>
        <Show when={!props.removed && props.onOpen}>
          {(open) => (
            <Button variant="ghost" size="sm" aria-label={props.openLabel} onClick={() => open()()}>
              {t('chat.actionCard.open')}
              <ChevronRightIcon />
            </Button>
          )}
        </Show>
      </div>
      {props.children}
      <ChatActionCardFooter status={props.status} />
    </Card>
  );
};

export const ChatActionCardFooter = (props: { status?: ChatActionStatus | undefined }) => (
  <div class="chat-action-card-footer" data-empty={props.status ? undefined : ''} role="status">
    <Switch>
      <Match when={props.status?.kind === 'busy'}>
        <Spinner size="sm" />
      </Match>
      <Match when={props.status?.kind === 'done'}>
        <CheckIcon size="sm" />
      </Match>
      <Match when={props.status?.kind === 'error'}>
        <TriangleExclamationPointIcon size="sm" />
      </Match>
    </Switch>
    <span>{props.status?.text}</span>
    <Show when={props.status?.kind === 'note' && props.status.action}>
      {(action) => (
        <Button variant="secondary" size="sm" onClick={() => action().onClick()}>
          {action().label}
        </Button>
      )}
    </Show>
  </div>
);
