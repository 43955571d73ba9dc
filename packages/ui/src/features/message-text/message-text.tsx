import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import './message-text.css';

/** A source that numbered marks such as "[2]" cite. */
export interface MessageCitation {
  readonly number: number;
  readonly label: string;
  readonly url: string;
  readonly host?: string | undefined;
}

export interface MessageTextProps {
  /** Markdown as the agent or the person wrote it, perhaps still growing. */
  readonly text: string;
  /** The text still grows. */
  readonly streaming?: boolean | undefined;
  /** The files of the message, which its text may name. */
  readonly attachments?: readonly AttachmentSummary[] | undefined;
  readonly citations?: readonly MessageCitation[] | undefined;
  /** Draws the first blocks only, and nothing that could be pressed: for quotes and previews. */
  readonly excerpt?: boolean | undefined;
  /** Fences without a header and without previews: for chats between people. */
  readonly compactCode?: boolean | undefined;
}

/** The words of a message. What they refer to comes from the `MessageScope` around them. */
export const MessageText = (props: MessageTextProps) => <div class="tevu-message-text">{props.text}</div>;
