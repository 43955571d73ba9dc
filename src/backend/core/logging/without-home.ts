import { homedir } from 'node:os';
import { parse } from 'node:path';

/** The text with the person's home folder written as "~", so that a path tells nothing about them. */
export const withoutHome = (text: string, home: string = homedir()): string => {
  if (home === '' || home === parse(home).root) return text;
  const literal = home.replaceAll(/[\\^$.*+?()[\]{}|]/g, '\\$&').replaceAll(String.raw`\\`, String.raw`(?:\\{1,2}|/)`);
  return text.replaceAll(new RegExp(`${literal}(?![\\w.-])`, 'g'), '~');
};
