/** How each bundle is made. Loaded only when there is something to build: the bundler takes a while to start. */
import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { type BuildOptions, type Plugin, build as rolldown } from 'rolldown';
import { build as vite } from 'vite';
import type { BuildInfo } from '../src/main/build-info.ts';
import type { Part } from './build.ts';
import { root } from './run.ts';

/** Packages that bring programs or native code, which they look for beside themselves. */
const LEFT_OUTSIDE = ['sharp', '@anthropic-ai/claude-agent-sdk'];

/** A module that is missing would only fail when it is needed. */
const failWhenMissing: BuildOptions['onLog'] = (level, log, report) =>
  report(log.code === 'UNRESOLVED_IMPORT' ? 'error' : level, log);

const bundleMainProcess = (folder: string) =>
  rolldown({
    input: { main: join(root, 'src/main/main.ts') },
    platform: 'node',
    external: LEFT_OUTSIDE,
    transform: { define: { TEVU_BUILD: JSON.stringify(buildInfo()) } },
    plugins: [threads],
    onLog: failWhenMissing,
    output: { dir: folder, format: 'esm', sourcemap: true, cleanDir: true },
  });

const bundleBridge = (folder: string) =>
  rolldown({
    input: join(root, 'src/preload/bridge.ts'),
    platform: 'browser',
    onLog: failWhenMissing,
    output: { dir: folder, format: 'iife', minify: true },
  });

/** Vite goes by the environment: under a test it would bundle what packages have for their developers. It also leaves its mark there. */
const bundlePages = async (folder: string): Promise<void> => {
  const { NODE_ENV: before } = process.env;
  process.env.NODE_ENV = 'production';
  try {
    await vite({
      configFile: join(root, 'src/renderer/vite.config.ts'),
      logLevel: 'warn',
      build: { outDir: folder, emptyOutDir: true, rolldownOptions: { checks: { pluginTimings: false } } },
    });
  } finally {
    if (before === undefined) delete process.env.NODE_ENV;
    else process.env.NODE_ENV = before;
  }
};

const buildInfo = (): BuildInfo => ({
  version: JSON.parse(readFileSync(join(root, 'package.json'), 'utf8')).version,
  commit: currentCommit(),
  variant: 'dev',
  isPackaged: false,
});

const currentCommit = (): string => {
  try {
    return execFileSync('git', ['rev-parse', 'HEAD'], {
      cwd: root,
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    }).trim();
  } catch {
    return '';
  }
};

/** The module of a worker thread becomes a bundle of its own. */
const threads: Plugin = {
  name: 'threads',
  transform: {
    filter: { code: /new URL\('\.[^']+\.ts', import\.meta\.url\)/ },
    async handler(code, importer) {
      const addresses = [...code.matchAll(/new URL\('(\.[^']+\.ts)', import\.meta\.url\)/g)];
      let result = code;
      for (const [text, address] of addresses) {
        const module = await this.resolve(address!, importer);
        if (!module) throw new Error(`${importer} starts a thread from ${address}, which is not there.`);
        const reference = this.emitFile({ type: 'chunk', id: module.id });
        result = result.replace(text, `new URL(import.meta.ROLLUP_FILE_URL_${reference})`);
      }
      // worker modules are few and short: no line moves, so the positions of the source hold
      return { code: result, map: null };
    },
  },
};

export const bundle: Readonly<Record<Part, (folder: string) => Promise<unknown>>> = {
  main: bundleMainProcess,
  bridge: bundleBridge,
  pages: bundlePages,
};
