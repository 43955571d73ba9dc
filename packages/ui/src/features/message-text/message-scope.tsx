import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createContext, type JSX, useContext } from 'solid-js';

/** An agent that messages may name. */
export interface ReferencedAgent {
  readonly id: string;
  readonly name: string;
}

/** A skill that messages may name. */
export interface ReferencedSkill {
  readonly skillId: string;
  readonly name: string;
  readonly state: string;
}

/** A file or folder that a text names: in the agent's workspace, or in the person's shared folder. */
export interface FileTarget {
  readonly kind: 'workspace' | 'shared';
  readonly path: string;
}

export type AttachmentAction = 'open' | 'reveal' | 'download' | 'copy' | 'copy-path';

/** Fetches the bytes of attachments that have no address yet. */
export interface AttachmentMediaSource {
  /** The address of an attachment whose bytes are here. Code that reads it follows a change. */
  readonly url: (attachmentId: string) => string | undefined;
  /** Whether the file can now be shown or played. */
  readonly load: (attachment: AttachmentSummary) => Promise<boolean>;
  readonly cancel?: (attachment: AttachmentSummary) => void;
  /** The largest picture that is fetched unasked, in bytes. */
  readonly thumbnailLimit: number;
  /** The largest audio or video file that is offered to be fetched, in bytes. */
  readonly mediaLimit: number;
}

/**
 * What the messages of one chat refer to, and what happens when a person presses it. Everything may be missing: then the
 * reference is text. Give it getters where values change.
 */
export interface MessageScope {
  readonly agents?: readonly ReferencedAgent[] | undefined;
  readonly skills?: readonly ReferencedSkill[] | undefined;
  /** A small face, 16 px, for the tag of an agent. */
  readonly agentFace?: ((agentId: string) => JSX.Element) | undefined;
  readonly onSelectAgent?: ((agentId: string) => void) | undefined;
  /** Only web and mail addresses arrive here. */
  readonly onOpenLink?: ((address: string) => void) | undefined;
  /** Paths in this folder are shown from there. */
  readonly workspacePath?: string | undefined;
  readonly onOpenFile?: ((file: FileTarget) => void) | undefined;
  readonly onDownloadFile?: ((file: FileTarget) => void) | undefined;
  /** A passage of an earlier message, or of a file when `fileQuoteTarget(id)` knows it. */
  readonly onOpenQuote?: ((id: string, passage: string) => void) | undefined;
  /** Shows an attachment that is no picture, such as a document. */
  readonly onPreviewAttachment?: ((attachment: AttachmentSummary) => void) | undefined;
  readonly canPreviewAttachment?: ((attachment: AttachmentSummary) => boolean) | undefined;
  readonly onAttachmentAction?: ((attachment: AttachmentSummary, action: AttachmentAction) => void) | undefined;
  readonly mediaSource?: AttachmentMediaSource | undefined;
  /** The address of a picture file that a text names, or null when it cannot be shown. */
  readonly loadPictureFile?: ((file: FileTarget) => Promise<string | null>) | undefined;
  /** How this computer's file manager is called: "Finder", "Explorer", or just the folder. */
  readonly fileManager?: 'finder' | 'explorer' | 'files' | undefined;
  /** Text that an agent's page wrote for the person. It goes into the composer, and is never sent from here. */
  readonly onComposeMessage?: ((text: string) => void) | undefined;
  /** Whether a key press is one of the application's shortcuts that only lead somewhere. */
  readonly isNavigationShortcut?: ((event: KeyboardEvent) => boolean) | undefined;
}

const Scope = createContext<MessageScope>({});

/** Stands once around the messages of a chat. */
export const MessageScopeProvider = Scope.Provider;

export const useMessageScope = (): MessageScope => useContext(Scope);
