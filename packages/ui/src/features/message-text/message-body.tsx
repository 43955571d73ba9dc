import type { ImageGeneration, MessageStatus } from '@tevu/contracts/conversation-message';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type { JSX } from 'solid-js';
import { type MessageCitation, MessageText } from './message-text.tsx';

/** What a body draws of a message. A row of the view model fits. */
export interface BodyMessage {
  readonly id: string;
  readonly body: string;
  readonly author: 'you' | 'agent';
  readonly streaming?: boolean | undefined;
  readonly status?: MessageStatus | string | undefined;
  readonly itemType?: string | undefined;
  readonly attachments?: readonly AttachmentSummary[] | undefined;
  readonly imageGeneration?: ImageGeneration | undefined;
  readonly citations?: readonly MessageCitation[] | undefined;
}

/** The message that this one answers. */
export interface QuotedMessage {
  readonly authorName: string;
  /** Absent while it loads, or when it is gone. */
  readonly message?: BodyMessage | undefined;
  readonly state?: 'loading' | 'unavailable' | undefined;
  /** Leads to it. */
  readonly onOpen?: (() => void) | undefined;
}

export interface MessageBodyProps {
  readonly message: BodyMessage;
  readonly quoted?: QuotedMessage | undefined;
  /** Stands at the place where the agent writes, such as a caret in its colour. */
  readonly caretColor?: string | undefined;
  readonly children?: JSX.Element;
}

/**
 * Everything that a message says: the message it answers, its words in a bubble, pictures, visual replies and files. It
 * reveals streamed words at a steady pace.
 */
export const MessageBody = (props: MessageBodyProps) => (
  <MessageText text={props.message.body} streaming={props.message.streaming} attachments={props.message.attachments} />
);
