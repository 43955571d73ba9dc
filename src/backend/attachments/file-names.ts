/** Names under which files of others are kept: they can neither leave their folder nor upset a file system. */
import { basename, extname } from 'node:path';
import { safeFileName } from '@tevu/contracts/ipc-attachments';

const LONGEST_NAME = 180;
/** File systems count bytes, and a letter can take four. */
const LONGEST_NAME_BYTES = 240;
/** Letters turned round, and signs that nobody sees, could pass one file for another. Emoji are joined by some of them. */
const UNSEEN = /[\p{Cc}\p{Co}\p{Cs}\u2028\u2029]|(?![\u200d\u{e0020}-\u{e007f}])\p{Cf}/gu;

const fits = (name: string): boolean => name.length <= LONGEST_NAME && Buffer.byteLength(name) <= LONGEST_NAME_BYTES;

/** Keeps the ending, by which programs know what the file is. */
const shortened = (name: string): string => {
  if (fits(name)) return name;
  const ending = extname(name);
  const letters = [...(fits(ending) ? name.slice(0, name.length - ending.length) : name)];
  const kept = fits(ending) ? ending : '';
  while (!fits(letters.join('') + kept)) letters.pop();
  return letters.join('') + kept;
};

export const sanitizeName = (path: string): string => {
  const name = basename(path.normalize('NFC'))
    .replace(UNSEEN, '-')
    .replace(/[<>:"/\\|?*]+/g, '-')
    .trim();
  return safeFileName(shortened(name)) || 'attachment';
};

/** Gives the name a number when it is taken. For some file systems, names that differ in case only are one. */
export const uniqueName = (name: string, used: Set<string>): string => {
  const ending = extname(name);
  const stem = name.slice(0, name.length - ending.length);
  let free = name;
  for (let number = 2; used.has(free.toLowerCase()); number += 1) free = `${stem}-${number}${ending}`;
  used.add(free.toLowerCase());
  return free;
};
