import { closeSync, fstatSync, mkdirSync, openSync, renameSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import { addLineTee } from '../../backend/core/logger.ts';

const LARGEST_BYTES = 5_242_880;

/** Where the log of the main process lies, for a person who looks for it. */
export const mainLogFolder = (logs: string): string => join(logs, 'main');
export const mainLogPath = (logs: string): string => join(mainLogFolder(logs), 'main.log');

/** Writes every log line to the disk at once, because the last one before a crash matters most. Keeps one older file. */
export const writeMainLog = (logs: string): void => {
  const path = mainLogPath(logs);
  mkdirSync(mainLogFolder(logs), { recursive: true, mode: 0o700 });
  let file = openSync(path, 'a', 0o600);
  let size = fstatSync(file).size;
  const startAnew = (): void => {
    closeSync(file);
    renameSync(path, `${path}.old`);
    file = openSync(path, 'a', 0o600);
    size = 0;
  };
  addLineTee((_prefix, line) => {
    try {
      if (size > LARGEST_BYTES) startAnew();
      size += writeSync(file, `${line}\n`);
    } catch {
      // a full disk costs the log, never the work
    }
  });
};
