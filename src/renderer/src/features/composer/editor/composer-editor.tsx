/*
 * Binds a TextEditor to an editable field and routes keys, clicks and clipboard events to it, to
 * the mention picker or to the owner's callbacks. Text travels in a circle: an edit is reported
 * through onValueChange, and the value the owner then holds comes back through the editor's reset.
 * Field and editor are set by the ref callback, which Solid runs while it creates the elements, so
 * effects, mount code and event handlers can rely on them.
 */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { isSendKey, type SendShortcut } from '@tevu/ui/features/conversation/send-shortcut.ts';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, createSignal, createUniqueId, onCleanup, onMount, Show } from 'solid-js';
import { MOD_KEY } from '../../window/platform-context.tsx';
import type { Mentionable } from '../picker/mention-options.ts';
import { MentionPicker } from '../picker/mention-picker.tsx';
import { createMentionState } from '../picker/mention-state.ts';
import { copySelection, cutSelection, type PasteFiles, pasteInto } from './clipboard.ts';
import './composer-editor.css';
import { createCursorView } from './cursor-view.ts';
import { createTokenDrawing } from './draw-tokens.tsx';
import { formatEdit, formatOfKey, type TextFormat } from './markdown-formats.ts';
import { continueList } from './markdown-lists.ts';
import { TextEditor } from './text-editor.ts';

export interface ComposerEditorProps {
  /** The draft's text, with its markers. */
  readonly value: string;
  readonly onValueChange: (text: string) => void;
  readonly offered: Mentionable;
  readonly placeholder: string;
  readonly label: string;
  readonly isDisabled?: boolean;
  readonly sendShortcut: SendShortcut;
  readonly onSubmit: () => void;
  /** Escape that nothing else took. */
  readonly onEscape?: (() => void) | undefined;
  /** Words that the Tab key puts into the empty field. */
  readonly suggestion?: string | null | undefined;
  readonly onDismissSuggestion?: (() => void) | undefined;
  /** Takes pasted files into the draft, and answers those that found room. Rejects with what the person should read. */
  readonly onPasteFiles?: PasteFiles | undefined;
  /** A cut took the file out of the draft, but nothing could be copied. */
  readonly onReturnFile?: ((attachment: AttachmentSummary) => void) | undefined;
  readonly onOpenAttachment?: ((attachmentId: string) => void) | undefined;
  readonly onOpenQuote?: ((quoteId: string, passage: string) => void) | undefined;
  readonly handle?: (handle: ComposerEditorHandle) => void;
}

export interface ComposerEditorHandle {
  readonly focus: () => void;
  /** At the cursor, or at the end of all words, with a space before it where words would touch. */
  readonly insertText: (text: string, place?: 'cursor' | 'end') => void;
  readonly format: (format: TextFormat) => void;
}

const isMac = MOD_KEY === '⌘';

/** Where a person writes: text with tokens for files, agents, skills and quoted passages. */
export const ComposerEditor = (props: ComposerEditorProps) => {
  const { t } = useText();
  const pickerId = createUniqueId();
  let field!: HTMLDivElement;
  let editor!: TextEditor;

  const tokens = createTokenDrawing(() => props.offered);
  // Both arguments are functions because the editor does not exist yet at this point, and the
  // offered entries can change later.
  const picker = createMentionState(
    () => editor,
    () => props.offered,
  );
  const showCursor = createCursorView(() => field);
  const [isEmpty, setEmpty] = createSignal(true);
  // Null once there are words, while the field is disabled, or when the suggestion is missing or
  // empty; Tab and Escape then keep their other meanings.
  const suggestion = (): string | null => (isEmpty() && !props.isDisabled && props.suggestion) || null;

  // A list is continued only at a bare cursor. With a selection, or where continueList has nothing
  // to offer, the newline replaces the range.
  const lineBreak = (): void => {
    const { start, end } = editor.range;
    editor.edit((start === end && continueList(editor.text, end)) || { start, end, text: '\n' });
  };
  const attach = (element: HTMLDivElement): void => {
    field = element;
    editor = new TextEditor(element, tokens.draw, {
      onChange: (text) => {
        setEmpty(text === '');
        tokens.dropRemoved(element);
        props.onValueChange(text);
        picker.follow();
        showCursor();
      },
      onLineBreak: lineBreak,
      onShortened: () => toast.warning(t('composer.error.textTooLong')),
    });
  };
  // Also runs when the owner hands back what was just typed, so reset must cope with text the
  // editor already holds. Emptiness is set here too, for drafts that change from outside.
  createEffect(() => {
    const { value } = props;
    editor.reset(value);
    setEmpty(value === '');
  });
  createEffect(() => {
    field.contentEditable = props.isDisabled ? 'false' : 'true';
  });

  // The selection is read before focusing, since focusing an editable element can move the cursor,
  // and is put back afterwards.
  const focus = (): void => {
    const { selection } = editor;
    field.focus({ preventScroll: true });
    editor.select(selection);
  };
  onMount(() => {
    // The document reports selections anywhere on the page, so the picker follows only while the
    // field itself has the focus, not a token inside it.
    const follow = (): void => {
      if (document.activeElement === field) picker.follow();
    };
    document.addEventListener('selectionchange', follow);
    onCleanup(() => document.removeEventListener('selectionchange', follow));
    props.handle?.({
      focus,
      insertText: (text, place = 'cursor') => {
        const end = editor.text.length;
        const range = place === 'end' ? { start: end, end } : editor.range;
        // Only the character before the insertion counts: 'this' after 'see' goes in as ' this',
        // but unchanged after 'see ', after a line break or into an empty field. No space is added
        // behind it.
        const touches = /\S$/.test(editor.text.slice(0, range.start));
        editor.edit({ ...range, text: touches ? ` ${text}` : text });
      },
      format: (format) => {
        // A button outside may have taken the focus; it returns first, with the selection, so that
        // writing can go on after the edit.
        focus();
        editor.edit(formatEdit(format, editor));
      },
    });
  });

  // Climbs from whatever was hit inside a token to the token itself, and is null for plain text.
  const tokenOf = ({ target }: Event): HTMLElement | null =>
    target instanceof Element ? target.closest<HTMLElement>('[data-marker]') : null;

  /** A file's token can have the focus. */
  const takesTokenKey = (event: KeyboardEvent): boolean => {
    const token = tokenOf(event);
    if (!token) return false;
    const { start, end } = editor.rangeOf(token);
    // Left goes before the token and Right behind it. The result is compared with undefined,
    // because a token at the very start gives 0, which is a valid place.
    const cursor = { ArrowLeft: start, ArrowRight: end }[event.key];
    if (event.key === 'Backspace' || event.key === 'Delete') editor.edit({ start, end, text: '' });
    else if (cursor !== undefined) editor.select({ anchor: cursor, focus: cursor });
    else return false;
    // A deleted token can no longer hold the focus, and after an arrow key the next letters belong
    // in the field.
    field.focus({ preventScroll: true });
    return true;
  };
  // Shift+Tab is left alone, so the person can still move the focus backwards.
  const takesSuggestionKey = ({ key, shiftKey }: KeyboardEvent): boolean => {
    const words = suggestion();
    if (words === null || shiftKey || (key !== 'Tab' && key !== 'Escape')) return false;
    if (key === 'Tab') editor.insert(words);
    else props.onDismissSuggestion?.();
    return true;
  };
  const takesWritingKey = (event: KeyboardEvent): boolean => {
    // The order matters: the send key is tested before plain Enter, as the shortcut may be Enter
    // itself, and an Enter that does not send breaks the line. Escape counts as taken only if the
    // owner listens for it.
    const format = formatOfKey(event, isMac);
    if (format) editor.edit(formatEdit(format, editor));
    else if (isSendKey(event, props.sendShortcut)) props.onSubmit();
    else if (event.key === 'Enter') lineBreak();
    else if (event.key === 'Escape' && props.onEscape) props.onEscape();
    else return false;
    return true;
  };
  const keyDown = (event: KeyboardEvent): void => {
    // Keys that belong to an input method are left to it. Some browsers report the Enter that
    // accepts a word with isComposing already false, but with key code 229; without that check it
    // could send the message.
    if (props.isDisabled || event.isComposing || editor.isComposing || event.keyCode === 229) return;
    // A focused token gets the key alone. Otherwise the picker comes first, so it can take Enter
    // before that sends, and Escape reaches onEscape only after picker and suggestion have passed
    // it up.
    const isTaken = tokenOf(event)
      ? takesTokenKey(event)
      : picker.takesKey(event) || takesSuggestionKey(event) || takesWritingKey(event);
    if (isTaken) event.preventDefault();
  };

  const click = (event: MouseEvent): void => {
    const token = tokenOf(event);
    const marker = token && editor.markerOf(token);
    if (marker?.kind === 'attachment') props.onOpenAttachment?.(marker.id);
    else if (marker?.kind === 'quote') props.onOpenQuote?.(marker.id, marker.name);
  };
  const paste = (event: ClipboardEvent): void => {
    // Stopped even when nothing will be pasted, or the browser would put its own markup into the
    // field. Handlers further out do not see the event, and so cannot take the same files again.
    event.preventDefault();
    event.stopPropagation();
    // Without onPasteFiles, pasteInto gets no way to take files and adds none to the draft.
    const prepare = props.onPasteFiles;
    if (!event.clipboardData || props.isDisabled) return;
    pasteInto(editor, event.clipboardData, prepare && { prepare, mark: tokens.drawComing });
  };

  // The focus stays in the field while the list is open, so the field names the active option by
  // id. Without options both references are dropped, as they would point to nothing.
  const hasOptions = (): boolean => picker.options().length > 0;
  return (
    <div class="composer-editor">
      {/* biome-ignore lint/a11y/useSemanticElements: a text area cannot hold tokens. */}
      <div
        ref={attach}
        class="composer-field"
        role="textbox"
        tabindex={props.isDisabled ? -1 : 0}
        aria-multiline="true"
        aria-disabled={props.isDisabled ? 'true' : undefined}
        aria-label={props.label}
        aria-placeholder={props.placeholder}
        aria-controls={hasOptions() ? pickerId : undefined}
        aria-activedescendant={hasOptions() ? `${pickerId}-${picker.active()}` : undefined}
        data-sound-typing=""
        spellcheck
        onKeyDown={keyDown}
        onClick={click}
        onPaste={paste}
        onCopy={(event) => copySelection(editor, event, props.offered.attachments)}
        onCut={(event) => cutSelection(editor, event, props.offered.attachments, (file) => props.onReturnFile?.(file))}
        onBlur={picker.close}
      />
      <Show when={isEmpty()}>
        <div class="composer-placeholder" aria-hidden="true">
          <Show when={suggestion()} fallback={props.placeholder}>
            {(words) => (
              <>
                {words()} <kbd class="composer-editor-suggestion-key">{t('composer.suggestion.key')}</kbd>
              </>
            )}
          </Show>
        </div>
      </Show>
      <Show when={hasOptions()}>
        <MentionPicker
          id={pickerId}
          options={picker.options()}
          active={picker.active()}
          hasHeadings={props.offered.people !== undefined}
          onChoose={picker.choose}
        />
      </Show>
    </div>
  );
};
