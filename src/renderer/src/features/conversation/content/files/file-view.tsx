import { attachmentFileExtension } from '@tevu/contracts/ipc-attachments';
import { MediaFilePreview } from '@tevu/ui/features/message-text/attachments/media-player.tsx';
import { CodeLines } from '@tevu/ui/features/message-text/code/code-block.tsx';
import { HtmlPreviewFrame } from '@tevu/ui/features/message-text/code/html-preview-frame.tsx';
import type { NamedLines } from '@tevu/ui/features/message-text/files/file-references.ts';
import { MessageScopeProvider, useMessageScope } from '@tevu/ui/features/message-text/message-scope.tsx';
import { MessageText } from '@tevu/ui/features/message-text/message-text.tsx';
import { VectorPicture } from '@tevu/ui/features/message-text/pictures/vector-picture.tsx';
import { ChatVisual } from '@tevu/ui/features/message-text/visuals/chat-visual.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, Match, onMount, Show, Switch } from 'solid-js';
import type { FileContent } from './chat-files.ts';
import './file-view.css';

/** Colours cost an element for each word. */
const longestColoured = 150_000;

/** The text of a file as it is written, with the lines marked that a reference named. */
const SourceText = (props: { name: string; text: string; lines: NamedLines | undefined }) => {
  const language = () => (props.text.length > longestColoured ? 'text' : attachmentFileExtension(props.name));
  const mark = (element: HTMLElement): void => onMount(() => element.scrollIntoView({ block: 'center' }));
  return (
    <pre class="file-view-source">
      <Show when={props.lines}>
        {(lines) => (
          <span
            ref={mark}
            class="file-view-mark"
            style={{ '--first': lines().first - 1, '--count': lines().last - lines().first + 1 }}
          />
        )}
      </Show>
      <CodeLines code={props.text} language={language()} />
    </pre>
  );
};

export interface FileViewProps {
  readonly name: string;
  readonly content: FileContent;
  readonly lines?: NamedLines | undefined;
  /** Shows a page or a formatted text as it is written. */
  readonly isRaw: boolean;
  /** In place of a file that cannot be drawn. */
  readonly fallback: JSX.Element;
}

/** A file, drawn by its kind. Nothing of it runs in the application's page, and nothing loads from outside. */
export const FileView = (props: FileViewProps) => {
  const { t, format } = useText();
  const scope = useMessageScope();
  const text = () => props.content.text;
  const media = () => (props.content.kind === 'audio' || props.content.kind === 'video' ? props.content.kind : undefined);
  return (
    <div class="file-view" data-kind={props.content.kind}>
      <Switch fallback={props.fallback}>
        <Match when={!props.isRaw && props.content.page}>
          {(page) => (
            // Only what an agent shows in its answer may propose a message.
            <MessageScopeProvider value={{ onOpenLink: scope.onOpenLink, isNavigationShortcut: scope.isNavigationShortcut }}>
              <ChatVisual src={page()} title={props.name} fill />
            </MessageScopeProvider>
          )}
        </Match>
        <Match when={!props.isRaw && props.content.kind === 'markdown' && text() !== undefined}>
          <div class="file-view-words">
            <MessageText text={text() ?? ''} />
          </div>
        </Match>
        <Match when={text() !== undefined}>
          <SourceText name={props.name} text={text() ?? ''} lines={props.lines} />
        </Match>
        <Match when={props.content.markup}>
          {(markup) => <HtmlPreviewFrame html={markup()} title={props.name} fill onOpenLink={scope.onOpenLink} />}
        </Match>
        <Match when={props.content.kind === 'image' && props.content.address}>
          {(address) => (
            <Show when={props.content.isVector} fallback={<img class="file-view-picture" src={address()} alt={props.name} />}>
              <VectorPicture class="file-view-vector" address={address()} description={props.name} />
            </Show>
          )}
        </Match>
        <Match when={media() && props.content.address}>
          {(address) => <MediaFilePreview kind={media()} src={address()} name={props.name} class="file-view-media" />}
        </Match>
        <Match when={props.content.kind === 'pdf' && props.content.address}>
          {(address) => <iframe class="file-view-document" src={address()} title={props.name} />}
        </Match>
      </Switch>
      <Show when={props.content.isCut}>
        <p class="file-view-note">{t('preview.truncated', { limit: format.number(text()?.length ?? 0) })}</p>
      </Show>
    </div>
  );
};
