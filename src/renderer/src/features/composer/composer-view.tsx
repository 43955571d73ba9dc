import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { attachmentReferenceIds } from '@tevu/contracts/message-markers';
import type { ConversationRights } from '@tevu/ui/features/conversation/conversation-rights.ts';
import { type SendShortcut, sendShortcutAriaKey, sendShortcutHint } from '@tevu/ui/features/conversation/send-shortcut.ts';
import { Lightbox } from '@tevu/ui/features/message-text/lightbox/lightbox.tsx';
import { MessageQuote } from '@tevu/ui/features/message-text/message-quote.tsx';
import { MessageText } from '@tevu/ui/features/message-text/message-text.tsx';
import { XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, type JSX, Show } from 'solid-js';
import './composer-view.css';
import { AddMenu } from './dock/add-menu.tsx';
import { AttachmentRow } from './dock/attachment-row.tsx';
import { ComposerDock } from './dock/composer-dock.tsx';
import { SendButton } from './dock/send-button.tsx';
import { type ComposerDraft, isEmptyDraft } from './draft.ts';
import { draftWithText } from './draft-attachments.ts';
import { ComposerEditor, type ComposerEditorHandle } from './editor/composer-editor.tsx';
import type { Mentionable } from './picker/mention-options.ts';

export interface ComposerReply {
  /** Whose message it answers. */
  readonly label: string;
  readonly text: string;
  readonly attachments?: readonly AttachmentSummary[] | undefined;
}

export interface ComposerViewProps {
  readonly draft: ComposerDraft;
  readonly onDraftChange: (change: (draft: ComposerDraft) => ComposerDraft) => void;
  /** What the chat allows. */
  readonly rights: ConversationRights;
  readonly offered: Omit<Mentionable, 'attachments'>;
  readonly label: string;
  readonly placeholder: string;
  readonly sendShortcut: SendShortcut;
  readonly reply?: ComposerReply | null | undefined;
  /** Nothing can be written now. */
  readonly isDisabled?: boolean;
  /** Nobody could take the message now. It can still be written. */
  readonly isBlocked?: boolean;
  /** The host has not answered yet: everything stays as it is. */
  readonly isBusy?: boolean;
  readonly isImporting?: boolean;
  /** An existing message is changed: the button saves it. */
  readonly isSaving?: boolean;
  /** The agent works: with nothing written, the button stops it. */
  readonly onStop?: (() => void) | undefined;
  readonly onSend: () => void;
  readonly onImportFiles: (files: readonly File[]) => Promise<readonly AttachmentSummary[]>;
  /** The filter of the file field, for a host that does not take every kind. */
  readonly accept?: string | undefined;
  readonly suggestion?: string | null | undefined;
  readonly onDismissSuggestion?: (() => void) | undefined;
  readonly onOpenQuote?: ((quoteId: string, passage: string) => void) | undefined;
  readonly onOpenFile?: ((attachment: AttachmentSummary) => void) | undefined;
  readonly handle?: (handle: ComposerEditorHandle) => void;
  /** Beside the add button: the choice of the model. */
  readonly start?: JSX.Element;
  /** Before the button that sends. */
  readonly end?: JSX.Element;
}

/** The field of a chat with its files, the message that it answers, and its controls. It knows no chat itself. */
export const ComposerView = (props: ComposerViewProps) => {
  const { t } = useText();
  let editor: ComposerEditorHandle | undefined;
  /** Pasted files show in the text that they are on their way. */
  const [pasting, setPasting] = createSignal(0);
  const [isPreviewed, setPreviewed] = createSignal(false);
  const [opened, setOpened] = createSignal<AttachmentSummary | null>(null);
  /** Files whose token was removed: undo brings both back. */
  const released = new Map<string, AttachmentSummary>();

  const isEmpty = (): boolean => isEmptyDraft(props.draft);
  const isStopping = (): boolean => isEmpty() && props.onStop !== undefined;
  const isStill = (): boolean => props.isDisabled === true || props.isBusy === true;
  const above = createMemo(() => {
    const named = attachmentReferenceIds(props.draft.text);
    return props.draft.attachments.filter(({ id }) => !named.has(id));
  });
  const pictures = () => props.draft.attachments.filter(({ kind }) => kind === 'image');
  const open = (attachment: AttachmentSummary): void => {
    if (attachment.kind === 'image') setOpened(attachment);
    else props.onOpenFile?.(attachment);
  };
  const sendLabel = (): string => {
    if (isStopping()) return t('composer.send.stop');
    return t(props.isSaving ? 'composer.send.saveQueued' : 'composer.send.message');
  };
  const [sendCount, setSendCount] = createSignal(0);
  const send = (): void => {
    if (isEmpty() || isStill() || props.isBlocked || props.isImporting) return;
    setSendCount((count) => count + 1);
    props.onSend();
  };

  return (
    <>
      <ComposerDock
        top={
          <>
            <Show when={props.reply}>
              {(reply) => (
                <div class="composer-reply">
                  <div class="composer-reply-words">
                    <span class="composer-reply-label">{reply().label}</span>
                    <MessageQuote text={reply().text} attachments={reply().attachments} />
                  </div>
                  <IconButton
                    size="icon-sm"
                    label={t('composer.reply.cancel')}
                    disabled={props.isBusy}
                    data-sound-tap="close"
                    onClick={() => {
                      props.onDraftChange((draft) => ({ ...draft, replyToMessageId: null }));
                      editor?.focus();
                    }}
                  >
                    <XIcon />
                  </IconButton>
                </div>
              )}
            </Show>
            <AttachmentRow
              attachments={above()}
              isImporting={props.isImporting && pasting() === 0}
              isDisabled={isStill()}
              onOpen={open}
              onRemove={({ id }) => {
                props.onDraftChange((draft) => ({ ...draft, attachments: draft.attachments.filter((file) => file.id !== id) }));
                editor?.focus();
              }}
            />
          </>
        }
        editor={
          <ComposerEditor
            value={props.draft.text}
            onValueChange={(text) => props.onDraftChange((draft) => draftWithText(draft, text, released))}
            offered={{
              get people() {
                return props.rights.mentionPeople ? props.offered.people : undefined;
              },
              get agents() {
                return props.rights.mentionAgents ? props.offered.agents : [];
              },
              get skills() {
                return props.rights.skill ? props.offered.skills : [];
              },
              get mcpServers() {
                return props.offered.mcpServers;
              },
              get attachments() {
                return props.draft.attachments;
              },
            }}
            label={props.label}
            placeholder={props.placeholder}
            isDisabled={isStill()}
            sendShortcut={props.sendShortcut}
            onSubmit={send}
            onEscape={props.reply ? () => props.onDraftChange((draft) => ({ ...draft, replyToMessageId: null })) : undefined}
            suggestion={props.suggestion}
            onDismissSuggestion={props.onDismissSuggestion}
            onPasteFiles={async (files) => {
              setPasting((count) => count + 1);
              return props.onImportFiles(files).finally(() => setPasting((count) => count - 1));
            }}
            onReturnFile={(file) =>
              props.onDraftChange((draft) =>
                draft.attachments.some(({ id }) => id === file.id)
                  ? draft
                  : { ...draft, attachments: [...draft.attachments, file] },
              )
            }
            onOpenAttachment={(id) => {
              const attachment = props.draft.attachments.find((file) => file.id === id);
              if (attachment) open(attachment);
            }}
            onOpenQuote={props.onOpenQuote}
            handle={(handle) => {
              editor = handle;
              props.handle?.(handle);
            }}
          />
        }
        below={
          <Show when={isPreviewed() && props.draft.text.trim() !== ''}>
            <section class="composer-preview" aria-label={t('composer.format.preview')}>
              <MessageText text={props.draft.text} attachments={props.draft.attachments} compactCode />
            </section>
          </Show>
        }
        start={
          <>
            <AddMenu
              isPreviewed={isPreviewed()}
              onPreviewChange={setPreviewed}
              isDisabled={isStill()}
              isImporting={props.isImporting}
              accept={props.accept}
              onFormat={(format) => editor?.format(format)}
              onUseSkill={
                props.offered.skills.length + props.offered.mcpServers.length > 0
                  ? () => {
                      editor?.focus();
                      editor?.insertText('$');
                    }
                  : undefined
              }
            />
            {props.rights.modelPicker && props.start}
          </>
        }
        end={
          <>
            {props.end}
            <SendButton
              label={sendLabel()}
              shortcut={isStopping() ? undefined : sendShortcutHint(props.sendShortcut)}
              ariaShortcut={isStopping() ? undefined : sendShortcutAriaKey(props.sendShortcut)}
              isStopping={isStopping()}
              isEmpty={isEmpty() || props.isBlocked || props.isImporting}
              isBusy={props.isBusy}
              sendCount={sendCount()}
              onClick={() => {
                if (isStopping()) props.onStop?.();
                else send();
                editor?.focus();
              }}
            />
          </>
        }
      />
      <Show when={opened()}>
        {(picture) => (
          <Lightbox
            opening={{
              images: pictures(),
              index: Math.max(
                0,
                pictures().findIndex(({ id }) => id === picture().id),
              ),
            }}
            onClose={() => setOpened(null)}
          />
        )}
      </Show>
    </>
  );
};
