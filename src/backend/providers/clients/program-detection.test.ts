import { chmod, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { Effect } from 'effect';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { ProgramFailed } from '../../core/processes/run-program.ts';
import { cliSpawnTarget } from './launch-target.ts';
import { LaunchPaths, runInLoginShell } from './login-shell.ts';
import { isOlderVersion, ProgramDetection, type ProgramProvider, type ResolveProgramInput } from './program-detection.ts';
import { bundledProviderExecutable, isWindowsRunnable, searchPathCandidates, windowsFallbackPaths } from './program-paths.ts';

describe.skipIf(process.platform === 'win32')('an agent program', () => {
  let folder = '';
  beforeEach(async () => {
    folder = await mkdtemp(join(tmpdir(), 'tevu-programs-'));
    vi.stubEnv('PATH', '/usr/bin:/bin');
  });
  afterEach(async () => {
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true });
  });

  const program = async (path: string, script: string): Promise<string> => {
    const file = join(folder, path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, `#!/bin/sh\n${script}\n`);
    await chmod(file, 0o755);
    return file;
  };
  const prints = (path: string, text: string) => program(path, `echo '${text}'`);
  /** A shell whose set-up greets, and puts the folders a and b on the path. */
  const find = async (provider: ProgramProvider, input: ResolveProgramInput = { bundledExecutable: null }) => {
    const shell = await program('shell', `echo Welcome; PATH="${folder}/a:${folder}/b:/usr/bin:/bin"; export PATH; eval "$1"`);
    const detection = new ProgramDetection({ launchPaths: new LaunchPaths({ shell: { command: shell, args: [] } }) });
    return Effect.runPromise(Effect.result(detection.resolve(provider, input)));
  };

  it('is the first one that is new enough', async () => {
    await prints('a/codex', 'codex-cli 0.9.0');
    const newer = await prints('b/codex', 'codex-cli 0.200.1');
    expect(await find('codex')).toMatchObject({
      success: { executable: newer, version: '0.200.1', source: 'system', launchPath: `${folder}/a:${folder}/b:/usr/bin:/bin` },
    });
  });

  it('finds the runtime with which it was installed', async () => {
    await program('own/runtime', 'echo 3.1.0');
    const script = join(folder, 'own/cline');
    await writeFile(script, '#!/usr/bin/env runtime\n');
    await chmod(script, 0o755);
    expect(await find('cline', { systemCandidates: [script] })).toMatchObject({
      success: { executable: script, version: '3.1.0' },
    });
  });

  it('may be known to nothing but the terminal that started the application', async () => {
    await program('elsewhere/runtime', 'echo codex-cli 0.200.1');
    const script = join(folder, 'terminal/codex');
    await mkdir(dirname(script));
    await writeFile(script, '#!/usr/bin/env runtime\n');
    await chmod(script, 0o755);
    vi.stubEnv('PATH', `${folder}/terminal:${folder}/elsewhere:/usr/bin:/bin`);
    expect(await find('codex')).toMatchObject({ success: { executable: script, version: '0.200.1' } });
    const preferred = await prints('a/codex', 'codex-cli 0.200.0');
    expect(await find('codex')).toMatchObject({ success: { executable: preferred } });
  });

  it('is the one that a person chose, and no other', async () => {
    await prints('a/claude', '2.9.0 (Claude Code)');
    vi.stubEnv('TEVU_CLAUDE_PATH', await program('mine', 'exit 1'));
    expect(await find('claude')).toMatchObject({ failure: { code: 'invalid' } });
  });

  it.each<[string, ProgramProvider, () => Promise<unknown>, string, RegExp]>([
    ['none is there', 'codex', async () => {}, 'missing', /^Codex is not installed/],
    [
      'the file is no program',
      'opencode',
      () => writeFile(join(folder, 'opencode'), ''),
      'missing',
      /^OpenCode is not installed/,
    ],
    ['all are old', 'codex', () => Promise.all([prints('a/codex', '0.8.0'), prints('b/codex', '0.9.0')]), 'outdated', /0\.8\.0/],
    [
      'all are old (pi)',
      'pi',
      () => Promise.all([prints('a/pi', '0.8.0'), program('b/pi', 'echo 0.9.0 >&2')]),
      'outdated',
      /0\.9\.0/,
    ],
    [
      'one is old and one broken',
      'grok',
      () => Promise.all([program('a/grok', 'exit 1'), prints('b/grok', '0.0.1')]),
      'outdated',
      /0\.0\.1/,
    ],
    ['it tells no version', 'muse', () => prints('a/muse', 'Hello'), 'invalid', /^Muse is installed, but did not start/],
  ])('is refused when %s', async (_name, provider, prepare, code, message) => {
    await prepare();
    expect(await find(provider)).toMatchObject({ failure: { code, message: expect.stringMatching(message) } });
  });

  it('may be the copy that the application installed', async () => {
    const bundledExecutable = await program('managed', 'exit 1');
    expect(await find('codex', { bundledExecutable })).toMatchObject({
      failure: { message: expect.stringContaining('tevu installed') },
    });
    await program('a/codex', 'exit 1');
    expect(await find('codex', { bundledExecutable })).toMatchObject({
      failure: { message: expect.stringContaining('in a terminal') },
    });
    await prints('managed', 'codex-cli 0.200.1');
    expect(await find('codex', { bundledExecutable })).toMatchObject({ success: { source: 'managed' } });
  });

  it('that hangs ends the search', async () => {
    await prints('a/claude', '2.9.0');
    const readVersion = vi.fn(() => Effect.fail(new ProgramFailed({ reason: 'timeout', message: 'late' })));
    expect(await find('claude', { claude: { readVersion } })).toMatchObject({ failure: { code: 'timeout' } });
  });

  it('without a version command has a manifest', async () => {
    const executable = await program('app/bin/antigravity', 'exit 1');
    await writeFile(join(folder, 'app/package.json'), '{"version":"1.2"}');
    expect(await find('antigravity', { systemCandidates: [executable] })).toMatchObject({ failure: { code: 'invalid' } });
    await writeFile(join(folder, 'app/package.json'), '{"version":"1.2.3"}');
    expect(await find('antigravity', { systemCandidates: [executable] })).toMatchObject({ success: { version: '1.2.3' } });
  });

  it('starts under the path of an earlier run while the shell takes its time', async () => {
    const file = join(folder, 'path.json');
    const path = async (script: string) => {
      const paths = new LaunchPaths({ shell: { command: await program('shell', script), args: [] }, file, patienceMs: 1000 });
      try {
        return await Effect.runPromise(paths.loginShellPath());
      } finally {
        await Effect.runPromise(paths.stop);
      }
    };
    expect(await path('PATH=/one:$PATH; export PATH; eval "$1"')).toMatch(/^\/one:/);
    expect(await path('sleep 30')).toMatch(/^\/one:/);
    expect(await path('exit 1')).toMatch(/^\/one:/);
  });

  it('starts under the application’s own path when the shell gives none', async () => {
    const paths = new LaunchPaths({ shell: { command: await program('shell', 'exit 1'), args: [] } });
    expect(await Effect.runPromise(paths.loginShellPath())).toBeNull();
    expect(await Effect.runPromise(paths.cliLaunchPath('/own/codex'))).toBe(`${process.env.PATH}:/own`);
    await expect(Effect.runPromise(runInLoginShell('', { command: join(folder, 'shell'), args: [] }))).rejects.toThrow(
      'The login shell exited with code 1.',
    );
  });
});

it.each([
  ['0.9.0', '0.10.0', true],
  ['0.10.0-alpha.1', '0.10.0', false],
  ['1.0.0', '0.10.0', false],
  ['0.10.0', '0.10.0', false],
])('%s is older than %s: %s', (version, minimum, isOlder) => expect(isOlderVersion(version, minimum)).toBe(isOlder));

describe('on Windows', () => {
  it('a file is a program by its ending', () => {
    expect(isWindowsRunnable('C:\\a\\tool.Cmd')).toBe(true);
    expect(isWindowsRunnable('C:\\a\\tool.cmd', '.EXE; .PS1')).toBe(false);
    expect(isWindowsRunnable('C:\\a.exe\\tool')).toBe(false);
    expect(searchPathCandidates('codex', 'C:\\a;.', 'win32', '.EXE;.CMD')).toEqual(['C:\\a\\codex.exe', 'C:\\a\\codex.cmd']);
    expect(windowsFallbackPaths('claude', 'C:\\me', { APPDATA: ' ' })[0]).toBe('C:\\me\\.local\\bin\\claude.exe');
  });
  it('only scripts go through the command interpreter', () => {
    vi.stubEnv('ComSpec', ' C:\\cmd.exe ');
    expect(cliSpawnTarget('C:\\100% me\\tool.CMD', ['a "b"', 'c\\'], 'win32')).toEqual({
      command: 'C:\\cmd.exe',
      args: ['/e:on', '/v:off', '/d', '/s', '/c', '""C:\\100%%cd:~,% me\\tool.CMD" "a ""b""" "c\\\\""'],
      windowsVerbatimArguments: true,
    });
    vi.unstubAllEnvs();
    const plain = { command: 'C:\\my tool.exe', args: ['a b'], windowsVerbatimArguments: false };
    expect(cliSpawnTarget(plain.command, plain.args, 'win32')).toEqual(plain);
    expect(cliSpawnTarget('/a/tool.cmd', [], 'darwin').command).toBe('/a/tool.cmd');
  });
});

it('has managed copies for the computers that it supports', () => {
  expect(bundledProviderExecutable('codex', 'win32', 'x64', 'C:\\app')).toBe('C:\\app\\codex\\win\\x64\\bin\\codex.exe');
  expect(bundledProviderExecutable('codex', 'darwin', 'arm64', '/app')).toBe('/app/codex/mac/arm64/bin/codex');
  expect(bundledProviderExecutable('codex', 'win32', 'arm64', 'C:\\app')).toBeNull();
  expect(bundledProviderExecutable('codex', 'linux', 'ia32', '/app')).toBeNull();
});
