/**
 * Bundles what changed of the application. Every bundle has a folder of its own, named after its sources, so that an application
 * which is running keeps the files that it was started with.
 */
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { root } from './run.ts';

const BUILDS = join(root, 'build');
const LOCK_PATIENCE_MS = 300_000;

const EVERYWHERE = ['package-lock.json', 'scripts/build.ts', 'scripts/bundle.ts', 'packages/contracts'];
const PARTS = {
  main: ['src/main', 'src/backend', 'packages/i18n', 'packages/shell', 'packages/team-client'],
  bridge: ['src/preload'],
  pages: ['src/renderer', 'packages/brand', 'packages/i18n', 'packages/team-client', 'packages/ui', 'scripts/joined-icons.ts'],
} as const;
export type Part = keyof typeof PARTS;
/** The folder of each bundle. */
export type Build = Readonly<Record<Part, string>>;

/** Answers the bundles of the sources as they are now. They stay for as long as this process runs. */
export const build = async (): Promise<Build> => {
  const folders = currentFolders();
  if (missingParts(folders).length === 0) return folders;
  mkdirSync(BUILDS, { recursive: true });
  // whoever comes second waits here, and then finds the bundles
  const lock = new DatabaseSync(join(BUILDS, 'lock'), { timeout: LOCK_PATIENCE_MS });
  try {
    lock.exec('BEGIN EXCLUSIVE');
    const missing = missingParts(folders);
    if (missing.length > 0) {
      console.log('Building Tevu. This happens when its sources changed.');
      removeUnused();
      const { bundle } = await import('./bundle.ts');
      await Promise.all(
        missing.map(async (part) => {
          const unfinished = `${folders[part]}.unfinished`;
          await bundle[part](unfinished);
          renameSync(unfinished, folders[part]);
          hold(folders[part]);
        }),
      );
    }
    return folders;
  } finally {
    lock.close();
  }
};

const currentFolders = (): Build => {
  const folderOf = (part: Part) => join(BUILDS, `${part}-${fingerprint([...EVERYWHERE, ...PARTS[part]])}`);
  return { main: folderOf('main'), bridge: folderOf('bridge'), pages: folderOf('pages') };
};

/** Those that are there are held at once, before anybody could remove them. */
const missingParts = (folders: Build): Part[] =>
  (Object.keys(PARTS) as Part[]).filter((part) => {
    const isMissing = !existsSync(folders[part]);
    if (!isMissing) hold(folders[part]);
    return isMissing;
  });

/** Keeps a bundle from being removed until this process ends. Whoever may only read this folder runs what is there. */
const hold = (folder: string): void => {
  const mark = join(folder, `running-${process.pid}`);
  try {
    writeFileSync(mark, '');
  } catch (failure) {
    if (['EACCES', 'EROFS'].includes(codeOf(failure))) return;
    throw failure;
  }
  process.on('exit', () => rmSync(mark, { force: true }));
};
const codeOf = (failure: unknown): string => (failure as NodeJS.ErrnoException).code ?? '';

const fingerprint = (sources: readonly string[]): string => {
  const hash = createHash('sha256').update(process.version);
  for (const source of sources.map((name) => join(root, name))) {
    for (const path of statSync(source).isFile() ? [source] : filesIn(source)) {
      const { mtimeMs, size } = statSync(path);
      hash.update(`${path} ${mtimeMs} ${size}\n`);
    }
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
  } catch (failure) {
    // Somebody else's process.
    return codeOf(failure) === 'EPERM';
  }
};
