/*
 * Shows by an icon how far a sent message has come, with the same state as a data attribute and,
 * as text, for screen readers.
 */
import { CheckIcon, CircleExclamationPointIcon, ClockIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Match, Switch } from 'solid-js';

/**
 * Each value is also the end of a text key under chat.delivery, so a further one needs its own
 * text as well as its own Match; without the latter the mark has no icon.
 */
export type DeliveryState = 'sending' | 'sent' | 'failed';

/** What became of a message that the person sent. */
export const DeliveryMark = (props: { state: DeliveryState }) => {
  const { t } = useText();
  return (
    <span class="delivery-mark" data-state={props.state} role="img" aria-label={t(`chat.delivery.${props.state}`)}>
      <Switch>
        <Match when={props.state === 'sending'}>
          <ClockIcon size="xs" />
        </Match>
        <Match when={props.state === 'sent'}>
          <CheckIcon size="xs" />
        </Match>
        <Match when={props.state === 'failed'}>
          <CircleExclamationPointIcon size="xs" />
        </Match>
      </Switch>
    </span>
  );
};
