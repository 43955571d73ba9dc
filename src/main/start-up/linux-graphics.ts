/**
 * Some Linux computers have a graphics driver that freezes or blanks the windows. Two notes in the data folder remember such a
 * start, so that the next one draws in software, until the browser that draws is updated.
 */
import { readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { isMissingFileError } from '../../backend/core/atomic-files.ts';
import { legacyEnvValue } from '../../backend/core/environment.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { ApplicationFolders } from '../folders.ts';
import { GRAPHICS_NOTES } from './first-steps.ts';

const logger = createTevuLogger('graphics');

/** A start that lived this long after its windows could open was no frozen one. */
const CONFIRM_MS = 10_000;
const STOPPED = /GPU process exited unexpectedly: exit_code=(\d+)/;
/** Its status when the driver dropped its state, as happens after a sleep: the browser then goes on with a new process. */
const CONTEXT_LOST = 34 << 8;
/** SIGKILL and SIGTERM: somebody ended it. */
const ENDED_ON_PURPOSE = [9, 15];

export interface GraphicsMode {
  readonly hardwareAcceleration: boolean;
  readonly reason:
    | 'not-linux'
    | 'server'
    | 'environment-off'
    | 'environment-on'
    | 'gpu-process-crash'
    | 'unfinished-start'
    | 'default';
}

export interface GraphicsFacts {
  readonly platform: NodeJS.Platform;
  /** No window will be shown. */
  readonly isServer: boolean;
  /** The person's own choice: `TEVU_DISABLE_GPU`. */
  readonly disabled: string | undefined;
  readonly engine: string;
  /** The engines for which the two notes were written. */
  readonly crashedEngine: string | null;
  readonly unfinishedEngine: string | null;
}

export const resolveLinuxGpuMode = (facts: GraphicsFacts): GraphicsMode => {
  const on = (reason: GraphicsMode['reason']): GraphicsMode => ({ hardwareAcceleration: true, reason });
  const off = (reason: GraphicsMode['reason']): GraphicsMode => ({ hardwareAcceleration: false, reason });
  if (facts.platform !== 'linux') return on('not-linux');
  if (facts.isServer) return off('server');
  if (facts.disabled === '1') return off('environment-off');
  if (facts.disabled === '0') return on('environment-on');
  if (facts.crashedEngine === facts.engine) return off('gpu-process-crash');
  if (facts.unfinishedEngine === facts.engine) return off('unfinished-start');
  return on('default');
};

/** The engine that a note names; null without a readable note. */
export const readGpuFailure = (path: string): string | null => {
  try {
    const note: unknown = JSON.parse(readFileSync(path, 'utf8'));
    return isDynamicRecord(note) && note.version === 1 && isString(note.engine) ? note.engine : null;
  } catch (failure) {
    if (!isMissingFileError(failure) && !(failure instanceof SyntaxError)) logger.warn(`Unable to read ${path}:`, failure);
    return null;
  }
};

/** The major version of the browser that last drew the windows; empty before the first start. */
const readEngine = (profile: string): string => {
  try {
    return readFileSync(join(profile, 'Last Version'), 'utf8').split('.')[0] ?? '';
  } catch {
    return '';
  }
};

export interface Graphics {
  readonly hardwareAcceleration: boolean;
  /** Reads what the browser reports of itself. */
  readonly hear: (output: string) => void;
  /** The browser runs, and the first window is about to open. */
  readonly begin: () => void;
  /** The application ends in order, however soon. */
  readonly end: () => void;
}

/** Decides how this start draws, before the browser starts. */
export const prepareGraphics = ({ userData, browser }: ApplicationFolders, hasDisplay: boolean): Graphics => {
  const crashNote = join(userData, GRAPHICS_NOTES.crashed);
  const startNote = join(userData, GRAPHICS_NOTES.unfinished);
  const { hardwareAcceleration, reason } = resolveLinuxGpuMode({
    platform: process.platform,
    isServer: !hasDisplay,
    disabled: legacyEnvValue('TEVU_DISABLE_GPU'),
    engine: readEngine(browser),
    crashedEngine: readGpuFailure(crashNote),
    unfinishedEngine: readGpuFailure(startNote),
  });
  if (reason === 'gpu-process-crash' || reason === 'unfinished-start') {
    const path = reason === 'gpu-process-crash' ? crashNote : startNote;
    logger.warn(
      `Software rendering is on because the GPU failed before (${reason}). Remove ${path} or set TEVU_DISABLE_GPU=0 to try the GPU again.`,
    );
  }
  const isWatched = hardwareAcceleration && reason !== 'not-linux';
  const write = (path: string) =>
    writeFileSync(path, JSON.stringify({ version: 1, engine: readEngine(browser) }), { mode: 0o600 });
  const end = () => rmSync(startNote, { force: true });
  return {
    hardwareAcceleration,
    hear: (output) => {
      const status = Number(STOPPED.exec(output)?.[1]);
      if (!isWatched || Number.isNaN(status) || status === CONTEXT_LOST || ENDED_ON_PURPOSE.includes(status)) return;
      logger.error(`The GPU process stopped (crashed, exit code ${status}).`);
      write(crashNote);
    },
    begin: () => {
      if (!isWatched) return;
      write(startNote);
      setTimeout(end, CONFIRM_MS).unref();
    },
    end: () => {
      if (isWatched) end();
    },
  };
};
