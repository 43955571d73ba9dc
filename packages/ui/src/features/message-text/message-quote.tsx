import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { Show } from 'solid-js';
import { useText } from '../../text.tsx';
import './message-quote.css';
import { MessageText } from './message-text.tsx';
import type { MessageCitation } from './references/text-parts.ts';

export interface MessageQuoteProps {
  readonly id?: string | undefined;
  readonly text: string;
  readonly attachments?: readonly AttachmentSummary[] | undefined;
  readonly citations?: readonly MessageCitation[] | undefined;
}

/** A message that another one refers to, cut after four lines. Nothing in it can be pressed. */
export const MessageQuote = (props: MessageQuoteProps) => {
  const { t } = useText();
  return (
    <div id={props.id} class="tevu-message-quote">
      <Show when={props.text.trim()} fallback={t('chat.message.attachment')}>
        <MessageText text={props.text} attachments={props.attachments} citations={props.citations} excerpt />
      </Show>
    </div>
  );
};
