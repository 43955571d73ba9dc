/** A record of remote requests that a timing harness reads from an unpackaged build. */
import { appendFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export interface RemoteSyncProfile {
  /** A request went out. */
  readonly started: () => void;
  /** A request ended. */
  readonly push: (request: object) => void;
}

export interface RemoteSyncProfileOptions {
  readonly isPackaged: boolean;
  /** The value of `TEVU_DEV_SYNC_PROFILE`. */
  readonly requested: string | undefined;
  readonly userDataPath: string;
  readonly roundTripMs: number;
}

export const remoteSyncProfileFile = ({
  isPackaged,
  requested,
  userDataPath,
  roundTripMs,
}: RemoteSyncProfileOptions): RemoteSyncProfile | null => {
  if (isPackaged || requested !== '1') return null;
  const path = join(userDataPath, 'remote-sync-profile.jsonl');
  let last = Promise.resolve();
  const add = (write: typeof appendFile, line: object): void => {
    last = last.then(() => write(path, `${JSON.stringify(line)}\n`, { mode: 0o600 })).catch(() => {});
  };
  add(writeFile, { event: 'process', startedAt: performance.timeOrigin, roundTripMs });
  return {
    started: () => add(appendFile, { event: 'start' }),
    push: (request) => add(appendFile, { ...request, event: 'end' }),
  };
};
