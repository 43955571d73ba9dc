/** Reads text files of every age: UTF-8, UTF-16 and what Windows and older systems write in western Europe. */

const MARKS: readonly (readonly [encoding: string, mark: readonly number[]])[] = [
  ['utf-8', [0xef, 0xbb, 0xbf]],
  ['utf-16le', [0xff, 0xfe]],
  ['utf-16be', [0xfe, 0xff]],
];
const SAMPLE = 4096;

const LONGEST_LETTER = 4;
/** The start of a longer file can end in the middle of a letter. */
const isUtf8 = (bytes: Uint8Array, cut = 0): boolean => {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes.subarray(0, bytes.length - cut));
    return true;
  } catch {
    return cut + 1 < LONGEST_LETTER && isUtf8(bytes, cut + 1);
  }
};

/** Without a mark at the start: western letters of UTF-16 have an empty half. */
const utf16 = (bytes: Uint8Array): string | null => {
  const sample = bytes.subarray(0, SAMPLE);
  const pairs = Math.floor(sample.length / 2);
  const emptyHalves = [0, 0];
  for (let at = 0; at < pairs * 2; at += 1) if (sample[at] === 0) emptyHalves[at % 2]! += 1;
  const [first = 0, second = 0] = emptyHalves;
  if (pairs === 0 || Math.min(first, second) > 0 || Math.max(first, second) < pairs / 2) return null;
  return first > 0 ? 'utf-16be' : 'utf-16le';
};

export const textEncoding = (bytes: Uint8Array): string => {
  const marked = MARKS.find(([, mark]) => mark.every((byte, index) => bytes[index] === byte));
  if (marked) return marked[0];
  return utf16(bytes) ?? (isUtf8(bytes) ? 'utf-8' : 'windows-1252');
};

export const decodeText = (bytes: Uint8Array): string => new TextDecoder(textEncoding(bytes)).decode(bytes);
