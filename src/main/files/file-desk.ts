/** What a person does with a file outside of the application: open it, find it, save and copy it. */
import { copyFile, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join } from 'node:path';
import type { FileAction } from '@tevu/contracts/file-requests';
import { isOpenableAttachmentName, mimeTypeForName } from '@tevu/contracts/ipc-attachments';
import { sourceText } from '@tevu/i18n/source-text';
import type { Shell } from '@tevu/shell/shell';
import { openPath, revealPath } from '@tevu/shell/system-opener';

/** On the disk, or in memory. */
export type SavedContent = { readonly path: string } | { readonly bytes: Uint8Array };

export interface FileDeskOptions {
  readonly shell: Promise<Pick<Shell, 'clipboard' | 'dialogs'>>;
  /** The title of the dialog in which the person chooses a place. */
  readonly saveTitle: () => string;
}

export class FileDesk {
  readonly #options: FileDeskOptions;

  constructor(options: FileDeskOptions) {
    this.#options = options;
  }

  /** Documents open in their program. Whatever could run is only shown in its folder. */
  open(path: string): Promise<void> {
    return isOpenableAttachmentName(basename(path)) ? openPath(path) : revealPath(path);
  }

  reveal(path: string): Promise<void> {
    return revealPath(path);
  }

  /** Null when the person chose no place. */
  async choosePlace(name: string): Promise<string | null> {
    const { dialogs } = await this.#options.shell;
    return dialogs.saveFile(this.#options.saveTitle(), join(homedir(), 'Downloads', basename(name)));
  }

  async save(name: string, content: SavedContent): Promise<void> {
    const place = await this.choosePlace(name);
    if (place === null) return;
    if ('path' in content) await copyFile(content.path, place);
    else await writeFile(place, content.bytes, { mode: 0o600 });
  }

  async act(action: FileAction, path: string, name: string): Promise<void> {
    if (action === 'download') await this.save(name, { path });
    else await (action === 'open' ? this.open(path) : this.reveal(path));
  }

  /** A picture as a picture; of any other file its path. */
  async copy(path: string): Promise<void> {
    if (!mimeTypeForName(path).startsWith('image/')) return this.copyPath(path);
    const { clipboard } = await this.#options.shell;
    const { default: sharp } = await import('sharp');
    const picture = await sharp(path)
      .rotate()
      .png()
      .toBuffer()
      .catch(() => null);
    if (picture === null) throw new Error(sourceText('error.attachment.copyFailed'));
    await clipboard.writePng(picture);
  }

  async copyPath(path: string): Promise<void> {
    const { clipboard } = await this.#options.shell;
    await clipboard.writeText(path);
  }
}
