import { attachmentFileExtension } from '@tevu/contracts/ipc-attachments';
import type { Icon } from '../../../glyph.tsx';
import {
  AudioLinesIcon,
  FileArchiveIcon,
  FileCodeIcon,
  FileIcon,
  FileImageIcon,
  FileSpreadsheetIcon,
  FileTextIcon,
  FilmIcon,
} from '../../../icon.tsx';
import { fileReferenceTone } from '../files/file-references.ts';

const sheets = new Set(['csv', 'tsv', 'xls', 'xlsx', 'ods', 'numbers']);
const archives = new Set(['zip', '7z', 'rar', 'gz', 'tgz', 'tar', 'bz2', 'xz']);
const texts = new Set(['txt', 'log', 'md', 'markdown', 'rtf']);

const iconOf = (name: string, media: 'audio' | 'video' | undefined): Icon => {
  if (media) return media === 'audio' ? AudioLinesIcon : FilmIcon;
  const extension = attachmentFileExtension(name);
  if (sheets.has(extension)) return FileSpreadsheetIcon;
  if (archives.has(extension)) return FileArchiveIcon;
  const tone = fileReferenceTone(name);
  if (tone === 'media') return FileImageIcon;
  if (tone === 'document' || texts.has(extension)) return FileTextIcon;
  return tone === 'default' ? FileIcon : FileCodeIcon;
};

/** The glyph of a file's kind. */
export const AttachmentIcon = (props: { name: string; media?: 'audio' | 'video' | undefined }) => {
  const Glyph = iconOf(props.name, props.media);
  return <Glyph />;
};
