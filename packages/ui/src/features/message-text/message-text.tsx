import { safeBrowserUrl } from '@tevu/contracts/external-links';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createMemo, For, Show } from 'solid-js';
import type { Drawing } from './drawing/drawing.ts';
import { hasEndlessWord } from './drawing/endless-word.ts';
import { MessageBlocks } from './drawing/message-blocks.tsx';
import { MessageLink } from './drawing/message-link.tsx';
import { createSteady } from './drawing/steady.ts';
import { messageFileDirectory, sameFile } from './files/local-files.ts';
import { type ParsedMessage, parseMessage } from './markdown/parse.ts';
import { useMessageScope } from './message-scope.tsx';
import './message-text.css';
import type { MessageCitation } from './references/text-parts.ts';

export type { MessageCitation } from './references/text-parts.ts';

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
  readonly onOpenAttachment?: ((attachment: AttachmentSummary) => void) | undefined;
  readonly onOpenPicture?: ((picture: HTMLImageElement) => void) | undefined;
}

const EXCERPT_BLOCK_LIMIT = 4;
/** A text with more blocks is laid out in parts. */
const LONG_TEXT_BLOCKS = 60;
/** One and the same, so that a text without references is not looked through again. */
const none: readonly never[] = [];

/** The words of a message. What they refer to comes from the `MessageScope` around them. */
export const MessageText = (props: MessageTextProps) => {
  const scope = useMessageScope();
  const parsed = createMemo<ParsedMessage>((before) => parseMessage(props.text, props.streaming, before));
  const attachments = createMemo(() => props.attachments ?? none);
  const citations = createMemo(() => props.citations ?? none);
  const sources = () => citations().filter(({ url }) => safeBrowserUrl(url) !== null);
  const folder = createSteady(() => messageFileDirectory(parsed().text), sameFile);
  const drawing = createMemo<Drawing>(() => ({
    scope,
    attachments: attachments(),
    citations: citations(),
    folder,
    isStill: props.excerpt === true,
    hasPreviews: props.compactCode !== true,
    openAttachment: (attachment) => (props.onOpenAttachment ?? scope.onPreviewAttachment)?.(attachment),
    openPicture: (picture) => props.onOpenPicture?.(picture),
  }));
  return (
    <div
      class="tevu-message-text"
      data-streaming={props.streaming ? '' : undefined}
      data-long={parsed().blocks.length > LONG_TEXT_BLOCKS ? '' : undefined}
      data-endless-word={hasEndlessWord(parsed().text) ? '' : undefined}
    >
      <Show when={drawing()} keyed>
        {(on) => (
          <MessageBlocks nodes={props.excerpt ? parsed().blocks.slice(0, EXCERPT_BLOCK_LIMIT) : parsed().blocks} on={on} />
        )}
      </Show>
      <Show when={!props.excerpt && sources().length > 0}>
        <ol class="tevu-message-sources">
          <For each={sources()}>
            {(citation) => (
              <li value={citation.number}>
                <MessageLink address={citation.url} on={drawing()}>
                  {citation.label}{' '}
                  <small>{citation.host ?? (URL.canParse(citation.url) ? new URL(citation.url).host : '')}</small>
                </MessageLink>
              </li>
            )}
          </For>
        </ol>
      </Show>
    </div>
  );
};
