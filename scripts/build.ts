/**
 * Bundles the application when its sources changed: the main process, the bridge script and the pages. Every build has a folder
 * of its own, so that an application which is running keeps the files that it was started with.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { root } from './run.ts';

const BUILDS = join(root, 'build');
const SOURCES = ['package-lock.json', 'scripts/build.ts', 'scripts/bundle.ts', 'src', 'packages'];
const LOCK_PATIENCE_MS = 300_000;

/** Answers the folder of the build that belongs to the sources as they are now. It stays for as long as this process runs. */
export const build = async (): Promise<string> => {
  const folder = join(BUILDS, fingerprint());
  if (hold(folder)) return folder;
  mkdirSync(BUILDS, { recursive: true });
  // whoever comes second waits here, and then finds the build
  const lock = new DatabaseSync(join(BUILDS, 'lock'), { timeout: LOCK_PATIENCE_MS });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    if (!hold(folder)) {
      removeUnused();
      console.log('Building Tevu. This happens when its sources changed.');
      const { bundle } = await import('./bundle.ts');
      const unfinished = `${folder}.unfinished`;
      await bundle(unfinished);
      renameSync(unfinished, folder);
      hold(folder);
    }
    return folder;
  } finally {
    lock.close();
  }
};

/** False when there is no such build. */
const hold = (folder: string): boolean => {
  if (!existsSync(folder)) return false;
  const mark = join(folder, `running-${process.pid}`);
  writeFileSync(mark, '');
  process.on('exit', () => rmSync(mark, { force: true }));
  return true;
};

const fingerprint = (): string => {
  const hash = createHash('sha256').update(process.version);
  const add = (path: string): void => {
    const { mtimeMs, size } = statSync(path);
    hash.update(`${path} ${mtimeMs} ${size}\n`);
  };
  for (const source of SOURCES.map((name) => join(root, name))) {
    if (statSync(source).isFile()) add(source);
    else for (const path of filesIn(source)) add(path);
  }
  return hash.digest('hex').slice(0, 16);
};

const filesIn = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name) && !entry.parentPath.includes('node_modules'))
    .map((entry) => join(entry.parentPath, entry.name))
    .sort();

const removeUnused = (): void => {
  for (const entry of readdirSync(BUILDS, { withFileTypes: true })) {
    const folder = join(BUILDS, entry.name);
    if (entry.isDirectory() && !readdirSync(folder).some(isRunning)) rmSync(folder, { recursive: true, force: true });
  }
};

const isRunning = (mark: string): boolean => {
  const [, id] = /^running-(\d+)$/.exec(mark) ?? [];
  if (id === undefined) return false;
  try {
    return process.kill(Number(id), 0);
  } catch {
    return false;
  }
};
