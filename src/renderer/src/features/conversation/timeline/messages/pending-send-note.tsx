/*
 * Tells why a send did not get through and offers the ways on from there. It keeps no state: the
 * reason comes from the send, and the composers decide whether trying again, checking and editing
 * are possible, and carry them out. Removing is offered in any case.
 */
import { Button } from '@tevu/ui/button.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useComposers } from '../../../composer/composers-context.tsx';
import type { PendingSend } from '../../../composer/outgoing/pending-send.ts';

/** Under a message that did not get through: why, and what can be done. */
export const PendingSendNote = (props: { send: PendingSend }) => {
  const { t, sourceText } = useText();
  const composers = useComposers();
  // An unknown outcome goes before any error, because then it is not certain that the message
  // failed. A send without an error gets the general text.
  const reason = (): string => {
    if (props.send.delivery === 'unknown') return t('chat.pending.unknown');
    return props.send.error ? sourceText(props.send.error.message) : t('chat.send.failed');
  };
  // While a check runs, its text replaces the reason within the same status element, so that
  // screen readers announce the change. The buttons are tested independently, so several can show
  // together.
  return (
    <>
      <span role="status">{composers.isChecking(props.send) ? t('chat.pending.checking') : reason()}</span>
      <Show when={props.send.error?.reference}>{(reference) => <ErrorReference reference={reference()} />}</Show>
      <Show when={composers.canRetry(props.send)}>
        <Button size="xs" variant="ghost" onClick={() => composers.retry(props.send)}>
          {t('chat.actions.retry')}
        </Button>
      </Show>
      <Show when={composers.canCheck(props.send)}>
        <Button size="xs" variant="ghost" onClick={() => void composers.check(props.send)}>
          {t('chat.pending.check')}
        </Button>
      </Show>
      <Show when={composers.canEditSend(props.send)}>
        <Button size="xs" variant="ghost" onClick={() => composers.editSend(props.send)}>
          {t('common.edit')}
        </Button>
      </Show>
      <Button size="xs" variant="ghost" onClick={() => composers.dismissSend(props.send)}>
        {t('common.remove')}
      </Button>
    </>
  );
};
