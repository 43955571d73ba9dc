import { execFile } from 'node:child_process';
import { freemem, totalmem } from 'node:os';
import { promisify } from 'node:util';

/** What new programs could use, in bytes: with the caches that the system would give up for them. */
export const freeMemory = async (): Promise<number> => {
  if (process.platform !== 'darwin') return freemem();
  // Node counts only empty pages there, of which a healthy Mac has few.
  const { stdout } = await promisify(execFile)('/usr/sbin/sysctl', ['-n', 'kern.memorystatus_level']);
  return (totalmem() * Number(stdout)) / 100;
};
