import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type { Accessor } from 'solid-js';
import type { FileTarget, MessageScope } from '../message-scope.tsx';
import type { MessageCitation } from '../references/text-parts.ts';

/** What every part of one text draws with. Other attachments or citations draw the text anew. */
export interface Drawing {
  readonly scope: MessageScope;
  readonly attachments: readonly AttachmentSummary[];
  readonly citations: readonly MessageCitation[];
  /** The one folder that the text names: files named without a folder lie in it. */
  readonly folder: Accessor<FileTarget | undefined>;
  /** Draws links, files and pictures as words, because nothing can be pressed there. */
  readonly isStill: boolean;
  readonly hasPreviews: boolean;
  readonly openAttachment: (attachment: AttachmentSummary) => void;
  readonly openPicture: (picture: HTMLImageElement) => void;
}
