import type { FileHandle } from 'node:fs/promises';
import type { Effect } from 'effect';
import type { StoredAttachment } from './records.ts';

export type FileData = {
  readonly name: string;
  readonly mimeType: string;
} & (
  | { readonly bytes: Uint8Array }
  /** Read as it is, whatever its path leads to by now. Whoever opened it closes it. */
  | { readonly file: FileHandle }
  /** Read once, as it arrives. */
  | { readonly chunks: AsyncIterable<Uint8Array> }
);
export interface PrepareOptions {
  readonly voiceRecording?: boolean;
  /** The team member whose file it is. */
  readonly ownerMemberId?: string;
}

interface FileFailure {
  readonly cause?: unknown;
}

/**
 * What the mailbox needs of the folder that keeps its files. Each file lies in a folder of its own and stays there: a draft
 * that is sent changes its record only, so no file is ever on its way when the application ends.
 */
export interface MailboxFiles {
  initialize(): Effect.Effect<void, FileFailure>;
  prepareDrafts(
    paths: readonly string[],
    data: readonly FileData[],
    options?: PrepareOptions,
  ): Effect.Effect<readonly StoredAttachment[], FileFailure>;
  /** Removes a file with what was made for it alone. Leaves everything outside its folder untouched. */
  removeFile(path: string): Effect.Effect<void, FileFailure>;
}
