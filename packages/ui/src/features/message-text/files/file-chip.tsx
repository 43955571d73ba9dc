/*
 * Draws files and folders as chips: a button if something can open them, and a span otherwise.
 * FileChip works out name, label and kind from the path and takes its handler from the message
 * scope, while AttachmentChip gets name and handler from its caller. Both end in Chip, which picks
 * the mark and the tone.
 */
import { type JSX, Show } from 'solid-js';
import { FolderIcon } from '../../../icon.tsx';
import { useText } from '../../../text.tsx';
import { type FileTarget, useMessageScope } from '../message-scope.tsx';
import { addMoreWords } from '../references/more-words.ts';
import { referenceChipClasses } from '../references/reference-chip.tsx';
import { AttachmentReferenceVisual } from './attachment-reference-visual.tsx';
import { fileReferenceName, fileReferenceTone } from './file-references.ts';
import './file-references.css';

interface ChipProps {
  readonly name: string;
  readonly title: string;
  /**
   * Names the button for screen readers; the span does without it and is read by its content.
   */
  readonly label: string;
  readonly isFolder?: boolean;
  /**
   * Its presence alone decides between button and span.
   */
  readonly onOpen?: (() => void) | undefined;
  /**
   * Replaces the visible name only. Mark and tone still go by `name`, so a link with words of its
   * own keeps the look of its file.
   */
  readonly children?: JSX.Element;
}

const Chip = (props: ChipProps) => {
  // A function, so that whichever branch is shown builds its own elements; one DOM node cannot
  // stand in two places.
  const content = () => (
    <>
      <Show when={props.isFolder} fallback={<AttachmentReferenceVisual name={props.name} />}>
        <FolderIcon size="sm" />
      </Show>
      <span class={referenceChipClasses.name}>{props.children ?? props.name}</span>
    </>
  );
  // A folder does not take the tone of an ending: one named 'a.pdf' gets 'default'.
  const tone = () => (props.isFolder ? 'default' : fileReferenceTone(props.name));
  return (
    <Show
      when={props.onOpen}
      fallback={
        <span ref={(chip) => addMoreWords(chip, () => props.title)} class={referenceChipClasses.root} data-file-tone={tone()}>
          {content()}
        </span>
      }
    >
      <button
        ref={(chip) => addMoreWords(chip, () => props.title)}
        type="button"
        class={referenceChipClasses.root}
        data-file-tone={tone()}
        data-sound-open=""
        aria-label={props.label}
        onClick={() => props.onOpen?.()}
      >
        {content()}
      </button>
    </Show>
  );
};

/** A file or folder of the workspace or the shared folder. */
export const FileChip = (props: { target: FileTarget; children?: JSX.Element }) => {
  const { t } = useText();
  const scope = useMessageScope();
  // A slash or backslash at the end is the only sign of a folder, so paths must keep it until they
  // get here.
  const isFolder = () => /[/\\]$/.test(props.target.path);
  // The separators at the end are cut off before the name is taken: 'docs/plans/' goes on as
  // 'docs/plans'.
  const name = () => fileReferenceName(props.target.path.replace(/[/\\]+$/, ''));
  const label = () => {
    // Asked before the kind of path, so a shared folder gets the same label as a shared file.
    if (props.target.kind === 'shared') return t('chat.file.openShared', { name: name() });
    return t(isFolder() ? 'chat.file.openWorkspaceFolder' : 'chat.file.openWorkspace', { name: name() });
  };
  return (
    <Chip
      name={name()}
      title={props.target.path}
      label={label()}
      isFolder={isFolder()}
      onOpen={scope.onOpenFile && (() => scope.onOpenFile?.(props.target))}
    >
      {props.children}
    </Chip>
  );
};

/** A file that the message carries. */
export const AttachmentChip = (props: { name: string; onOpen?: (() => void) | undefined }) => {
  // An attachment has no path to show, so its name is the title as well, and it is never drawn as
  // a folder.
  const { t } = useText();
  return (
    <Chip name={props.name} title={props.name} label={t('attachment.preview', { name: props.name })} onOpen={props.onOpen} />
  );
};
