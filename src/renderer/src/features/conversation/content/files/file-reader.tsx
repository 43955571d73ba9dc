import type { WorkspaceDirectory, WorkspaceDirectoryEntry } from '@tevu/contracts/ipc-attachments';
import { Button } from '@tevu/ui/button.tsx';
import { CopyButton } from '@tevu/ui/copy-button.tsx';
import { fileReferenceLines, fileReferenceName, withoutLines } from '@tevu/ui/features/message-text/files/file-references.ts';
import { CodeIcon, DownloadIcon, ExternalLinkIcon, FileIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, createMemo, createSignal, type JSX, Match, onCleanup, Show, Switch } from 'solid-js';
import { type ChatFile, type ChatFiles, type FileContent, isFolder } from './chat-files.ts';
import './file-reader.css';
import { FileView } from './file-view.tsx';
import { FolderView } from './folder-view.tsx';

type Reading =
  | { readonly state: 'reading' }
  | { readonly state: 'file'; readonly content: FileContent }
  | { readonly state: 'folder'; readonly folder: WorkspaceDirectory }
  | { readonly state: 'failed'; readonly failure: unknown };

/** What the file holds now. Another one takes its place, and an answer that comes too late is given back. */
const createReading = (file: () => ChatFile, files: ChatFiles) => {
  const [reading, setReading] = createSignal<Reading>({ state: 'reading' });
  const [attempt, setAttempt] = createSignal(0);
  createEffect(() => {
    attempt();
    const wanted = file();
    let isGone = false;
    let release: (() => void) | undefined;
    onCleanup(() => {
      isGone = true;
      release?.();
    });
    const read = async (): Promise<Reading> => {
      const content = await files.open(wanted);
      if ('entries' in content) return { state: 'folder', folder: content };
      if (isGone) content.release?.();
      else release = content.release;
      return { state: 'file', content };
    };
    setReading({ state: 'reading' });
    read()
      .catch((failure): Reading => ({ state: 'failed', failure }))
      .then((answer) => isGone || setReading(answer));
  });
  return { reading, retry: () => setAttempt((count) => count + 1) };
};

export interface FileReaderProps {
  readonly file: ChatFile;
  readonly files: ChatFiles;
  readonly onOpen: (file: ChatFile) => void;
  readonly title: (file: { readonly name: string; readonly path: string }) => JSX.Element;
}

/** A file or folder that was opened from a chat, and what can be done with it. */
export const FileReader = (props: FileReaderProps) => {
  const text = useText();
  const { t } = text;
  const { reading, retry } = createReading(() => props.file, props.files);
  const [isRaw, setRaw] = createSignal(false);
  const path = () => (props.file.kind === 'attachment' ? props.file.attachment.name : props.file.path);
  const name = () => fileReferenceName(withoutLines(path()).replace(/[/\\]+$/, ''));
  const lines = createMemo(() => (props.file.kind === 'attachment' ? undefined : fileReferenceLines(path())));
  const content = () => {
    const now = reading();
    return now.state === 'file' ? now.content : undefined;
  };
  const folder = () => {
    const now = reading();
    return now.state === 'folder' ? now.folder : undefined;
  };
  const failure = () => {
    const now = reading();
    return now.state === 'failed' ? now : undefined;
  };
  /** A reference to a line means the text, not what is made of it. */
  const isShownRaw = () => isRaw() || lines() !== undefined;
  const canBeRaw = () => lines() === undefined && (content()?.page !== undefined || content()?.kind === 'markdown');
  const open = (entry: WorkspaceDirectoryEntry): void =>
    props.onOpen({ kind: 'workspace', path: entry.kind === 'directory' ? `${entry.path}/` : entry.path });
  const act = (action: 'open' | 'download'): void => {
    props.files
      .act(props.file, action)
      .catch((problem) => toast.error(text.errorMessage(problem, t(`attachment.error.${action}`))));
  };
  return (
    <>
      <header class="file-reader-header">
        {props.title({ name: name(), path: path() })}
        <Show when={canBeRaw()}>
          <IconButton
            size="icon-sm"
            label={t(content()?.page ? 'preview.panel.rawHtml' : 'preview.panel.rawMarkdown')}
            aria-pressed={isRaw()}
            onClick={() => setRaw((raw) => !raw)}
          >
            <CodeIcon />
          </IconButton>
        </Show>
        <Show when={content()?.text}>{(words) => <CopyButton iconOnly size="icon-sm" value={words()} />}</Show>
        <Show when={!isFolder(props.file)}>
          <IconButton size="icon-sm" label={t('preview.panel.download')} onClick={() => act('download')}>
            <DownloadIcon />
          </IconButton>
          <IconButton size="icon-sm" label={t('preview.panel.openExternally')} onClick={() => act('open')}>
            <ExternalLinkIcon />
          </IconButton>
        </Show>
      </header>
      <Switch
        fallback={
          <div class="file-reader-state">
            <Spinner label={t('common.loading')} />
          </div>
        }
      >
        <Match when={content()}>
          {(found) => (
            <FileView
              name={name()}
              content={found()}
              lines={lines()}
              isRaw={isShownRaw()}
              fallback={
                <div class="file-reader-state">
                  <FileIcon />
                  <b>{t('preview.unsupported.title')}</b>
                  <p>{t('preview.unsupported.description')}</p>
                  <Button variant="secondary" onClick={() => act('open')}>
                    {t('preview.unsupported.openExternally')}
                  </Button>
                </div>
              }
            />
          )}
        </Match>
        <Match when={folder()}>{(found) => <FolderView folder={found()} onOpen={open} />}</Match>
        <Match when={failure()}>
          {(found) => (
            <div class="file-reader-state" role="alert">
              <p>{text.errorMessage(found().failure, t('attachment.error.previewFile', { name: name() }))}</p>
              <Button variant="secondary" onClick={retry}>
                {t('common.retry')}
              </Button>
            </div>
          )}
        </Match>
      </Switch>
    </>
  );
};
