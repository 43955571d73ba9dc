import { fileURLToPath } from 'node:url';
import { attachmentFileExtension } from '@tevu/contracts/ipc-attachments';

/** What an agent makes for a person to keep. Notes and source text open where they lie. */
const RESULT_EXTENSIONS: readonly string[] =
  'png jpg jpeg gif webp avif svg pdf docx xlsx pptx odt ods odp csv html zip mp3 m4a wav ogg mp4 mov'.split(' ');

const FILE_ADDRESS = /file:\/\/[^\s"'`<>()[\]]+/g;
const CODE_SPAN = /`([^`\r\n]+)`/g;
const ABSOLUTE_PATH = /(?<![\w./:~\\-])(?:~?\/|[A-Za-z]:[\\/])[^\s"'`<>()[\]]+/g;
const TRAILING_PUNCTUATION = /[.,;:!?…*_]+$/;
const IS_ABSOLUTE = /^(?:~?\/|[A-Za-z]:[\\/])/;

const pathOf = (address: string): string => {
  try {
    return fileURLToPath(address);
  } catch {
    return '';
  }
};

/** The files that an answer names by their whole path, in order and once each. */
export const answerFilePaths = (text: string): string[] => {
  const named = [
    ...(text.match(FILE_ADDRESS) ?? []).map((address) => pathOf(address.replace(TRAILING_PUNCTUATION, ''))),
    ...Array.from(text.matchAll(CODE_SPAN), ([, code = '']) => code.trim()),
    ...(text.match(ABSOLUTE_PATH) ?? []),
  ];
  const paths = named.map((path) => path.replace(TRAILING_PUNCTUATION, '')).filter((path) => IS_ABSOLUTE.test(path));
  return [...new Set(paths)].filter((path) => RESULT_EXTENSIONS.includes(attachmentFileExtension(path)));
};
