import { spawn } from 'node:child_process';
import { join } from 'node:path';

export const root = join(import.meta.dirname, '..');

/** Runs a program of a package, or of this folder's runtime, and answers its exit code. */
export const run = (program: string, args: readonly string[], env: NodeJS.ProcessEnv = {}): Promise<number> =>
  new Promise((resolve, reject) => {
    const local = program === 'node' ? process.execPath : join(root, 'node_modules', '.bin', program);
    const child = spawn(local, args, {
      cwd: root,
      stdio: 'inherit',
      shell: process.platform === 'win32' && program !== 'node',
      env: { ...process.env, ...env },
    });
    child.on('error', reject);
    child.on('exit', (code) => resolve(code ?? 1));
  });
