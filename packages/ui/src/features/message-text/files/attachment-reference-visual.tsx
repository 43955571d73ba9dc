import { Show } from 'solid-js';
import { FileIcon } from '../../../icon.tsx';
import './file-references.css';
import { fileReferenceBadge, fileReferenceTone } from './file-references.ts';

/**
 * The mark of a file's kind: a few letters, or a sheet of paper. Takes its colour from `data-file-tone` around it. The letters come
 * from the style sheet, so that nobody copies them with the name.
 */
export const AttachmentReferenceVisual = (props: { name: string }) => {
  const badge = () => fileReferenceBadge(props.name);
  return (
    <span class="tevu-file-mark" data-badge={badge()} data-badge-length={badge()?.length} aria-hidden="true">
      <Show when={badge() === undefined}>
        <FileIcon size="sm" />
      </Show>
    </span>
  );
};

const sheet =
  '<svg viewBox="0 0 20 20" class="tevu-icon" data-size="sm"><path d="M5 2.75h6l4 4v10.5H5z"/><path d="M11 2.75v4h4M7.5 11h5M7.5 14h5"/></svg>';

/** The same mark for elements that no component draws, such as those of an editor. */
export const appendAttachmentReferenceVisual = (element: HTMLElement, name: string): void => {
  element.dataset.fileTone = fileReferenceTone(name);
  const badge = fileReferenceBadge(name);
  const mark = document.createElement('span');
  mark.className = 'tevu-file-mark';
  mark.ariaHidden = 'true';
  if (badge === undefined) {
    mark.innerHTML = sheet;
  } else {
    mark.dataset.badge = badge;
    mark.dataset.badgeLength = String(badge.length);
  }
  element.append(mark);
};
