/**
 * Real agent programs for tests, in the versions that Tevu was written against. Tests that need them are in files named
 * `*.real.test.ts`, which `npm run test:real` runs.
 *
 *   await using model = await startModelServer([{ when: 'list', steps: [{ run: 'ls' }, { say: 'Done.' }] }]);
 *   await using codex = await setUpCodex(model);
 *   await using application = await startApplication({ environment: codex.environment });
 */
import { execFile } from 'node:child_process';
import { createReadStream, createWriteStream } from 'node:fs';
import { access, chmod, glob, mkdir, mkdtemp, rename, rm, symlink, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { promisify } from 'node:util';
import { createBrotliDecompress } from 'node:zlib';
import type { ScriptedModelServer } from './scripted-model-server.ts';

const execute = promisify(execFile);
const target = `${process.platform}-${process.arch}`;

/** The exact version of a package, and the program in it. */
const PROGRAMS = {
  codex: [`@openai/codex@0.177.3-${target}`, '@openai/codex/vendor/*/bin/codex'],
  opencode: [`opencode-${target}@1.19.5`, 'opencode-*/bin/opencode'],
  cline: [`@cline/cli-${target}@3.0.76`, '@cline/cli-*/bin/cline'],
  grok: [`@xai-official/grok-${target}@1.0.41`, '@xai-official/grok-*/bin/grok.br'],
  pi: ['@earendil-works/pi-coding-agent@1.10.0', '@earendil-works/pi-coding-agent/dist/bundle/cli.js'],
  gemini: ['@google/gemini-cli@0.72.0', '@google/gemini-cli/bundle/gemini.js'],
} as const;
/** pi leaves open which versions of other packages it takes: no newer ones than on this day. */
const NEWEST = '2026-12-15';

export type RealProgram = keyof typeof PROGRAMS;
export const REAL_PROGRAMS = Object.keys(PROGRAMS) as RealProgram[];

const cache = join(process.env.XDG_CACHE_HOME || join(homedir(), '.cache'), 'tevu-agent-programs');

/** Answers the executable, which has the name of its command. The first call on a computer downloads it. */
export const installRealProgram = async (name: RealProgram): Promise<string> => {
  const [source, file] = PROGRAMS[name];
  const folder = join(cache, source.replaceAll('/', '+'));
  const executable = join(folder, 'bin', name);
  if (await exists(executable)) return executable;

  await mkdir(cache, { recursive: true });
  const unfinished = await mkdtemp(join(cache, 'unfinished-'));
  try {
    await writeFile(join(unfinished, 'package.json'), '{}');
    const options = ['--ignore-scripts', '--omit=optional', '--no-audit', '--no-fund', `--before=${NEWEST}`];
    await execute('npm', ['install', ...options, source], { cwd: unfinished });
    const [program] = await Array.fromAsync(glob(join(unfinished, 'node_modules', file)));
    if (program === undefined) throw new Error(`${source} has no ${file}.`);
    await mkdir(join(unfinished, 'bin'));
    await placeProgram(program, join(unfinished, 'bin', name));
    // Another test may have been faster.
    await rename(unfinished, folder).catch(async (failure) => {
      if (!(await exists(executable))) throw failure;
    });
  } finally {
    await rm(unfinished, { recursive: true, force: true });
  }
  return executable;
};

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

const placeProgram = async (program: string, path: string): Promise<void> => {
  if (program.endsWith('.br')) {
    await pipeline(createReadStream(program), createBrotliDecompress(), createWriteStream(path, { mode: 0o755 }));
  } else {
    await chmod(program, 0o755);
    await symlink(relative(dirname(path), program), path);
  }
};

/** Codex with a home of its own, signed in to the scripted model. */
export const setUpCodex = async (model: ScriptedModelServer) => {
  const executable = await installRealProgram('codex');
  // In the folder for temporary files Codex would do without its helpers.
  const home = await mkdtemp(join(cache, 'codex-home-'));
  await writeFile(join(home, 'config.toml'), model.codexConfiguration);
  await writeFile(join(home, 'auth.json'), JSON.stringify({ OPENAI_API_KEY: 'scripted' }));
  return {
    environment: { TEVU_CODEX_PATH: executable, CODEX_HOME: home, HOME: home },
    home,
    [Symbol.asyncDispose]: () => rm(home, { recursive: true, force: true, maxRetries: 5 }),
  };
};

/** Claude Code comes with its library. */
const claudeExecutable = (): string =>
  join(import.meta.dirname, `../../node_modules/@anthropic-ai/claude-agent-sdk-${target}`, 'claude');

const writeJson = async (path: string, value: object): Promise<void> => {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, JSON.stringify(value));
};

/** Environment and set-up in a home folder that make a program use the scripted model. */
const SET_UPS = {
  claude: async (home, { address }) => ({
    TEVU_CLAUDE_PATH: claudeExecutable(),
    ANTHROPIC_BASE_URL: address.replace('/v1', ''),
    ANTHROPIC_API_KEY: 'scripted',
    CLAUDE_CONFIG_DIR: join(home, '.claude'),
    CLAUDE_CODE_DISABLE_NONESSENTIAL_TRAFFIC: '1',
  }),
  opencode: async (home, { address }) => {
    const options = { baseURL: address, apiKey: 'scripted' };
    const provider = { scripted: { npm: '@ai-sdk/openai-compatible', options, models: { one: { name: 'One' } } } };
    await writeJson(join(home, '.config/opencode/opencode.json'), { provider, model: 'scripted/one' });
    return { TEVU_OPENCODE_PATH: await installRealProgram('opencode'), OPENCODE_DISABLE_MODELS_FETCH: '1' };
  },
  grok: async (home, { address }) => {
    await mkdir(join(home, '.grok'), { recursive: true });
    const table = `[models]\ndefault = "one"\n[model.one]\nmodel = "one"\nbase_url = "${address}"\napi_key = "scripted"\n`;
    await writeFile(join(home, '.grok/config.toml'), table);
    return { TEVU_GROK_PATH: await installRealProgram('grok') };
  },
  cline: async (home, { address }) => {
    const executable = await installRealProgram('cline');
    const environment = { CLINE_PROVIDER: 'openai-compatible', CLINE_API_KEY: 'scripted' };
    const account = ['-p', 'openai-compatible', '-k', 'scripted', '-m', 'one', '-b', address];
    await execute(executable, ['auth', ...account], { env: { ...process.env, ...environment, HOME: home } });
    return { TEVU_CLINE_PATH: executable, ...environment };
  },
  pi: async (home, { address }) => {
    const scripted = { baseUrl: address, api: 'openai-completions', apiKey: 'scripted', models: [{ id: 'one' }] };
    await writeJson(join(home, '.pi/agent/models.json'), { providers: { scripted } });
    // The system's own Node may be too old for it.
    await writeFile(join(home, '.profile'), `PATH="${dirname(process.execPath)}:$PATH"\n`);
    return { TEVU_PI_PATH: await installRealProgram('pi'), PI_OFFLINE: '1' };
  },
} satisfies Record<string, (home: string, model: ScriptedModelServer) => Promise<Record<string, string>>>;

export type ScriptedProgram = keyof typeof SET_UPS;

/** Programs in one home folder of their own, all of which use the scripted model. */
export const setUpPrograms = async (model: ScriptedModelServer, names: readonly ScriptedProgram[]) => {
  await mkdir(cache, { recursive: true });
  const home = await mkdtemp(join(cache, 'home-'));
  const environment: Record<string, string> = { HOME: home };
  for (const name of names) Object.assign(environment, await SET_UPS[name](home, model));
  return {
    environment,
    home,
    [Symbol.asyncDispose]: () => rm(home, { recursive: true, force: true, maxRetries: 5 }),
  };
};
