import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import type { TestContext } from 'vitest';

/** Programs of the system that tests drive, each with the Debian package that brings it. */
const PACKAGES = {
  bwrap: 'bubblewrap',
  Xvfb: 'xvfb',
  'dbus-daemon': 'dbus',
  dunst: 'dunst',
  openbox: 'openbox',
  socat: 'socat',
  xdotool: 'xdotool',
} as const;
export type SystemProgram = keyof typeof PACKAGES;

const isInstalled = (program: string): boolean =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => folder !== '' && existsSync(join(folder, program)));

const missingPackages = (programs = Object.keys(PACKAGES) as readonly SystemProgram[]): string[] =>
  programs.filter((program) => !isInstalled(program)).map((program) => PACKAGES[program]);

/** What a `Screen` runs. */
export const SCREEN_PROGRAMS = ['Xvfb', 'dbus-daemon', 'openbox', 'xdotool'] as const;

/** Skips a test where a program is missing. On a build server that is a failure: there the test must not vanish unseen. */
export const needPrograms = ({ skip }: TestContext, ...programs: SystemProgram[]): void => {
  const missing = missingPackages(programs).join(' ');
  if (!missing) return;
  const sentence = `This test needs the Debian packages ${missing}.`;
  if (process.env.CI) throw new Error(sentence);
  skip(sentence);
};

/** Installs what is missing where this account may do so. */
export const installSystemPrograms = (): void => {
  const missing = missingPackages();
  if (missing.length === 0 || process.getuid?.() !== 0 || !isInstalled('apt-get')) return;
  console.log(`Installing ${missing.join(', ')} for the tests.`);
  const apt = (...words: string[]) =>
    spawnSync('apt-get', ['-o', 'DPkg::Lock::Timeout=600', ...words], {
      stdio: ['ignore', 'ignore', 'inherit'],
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  apt('update');
  apt('install', '-y', '--no-install-recommends', ...missing);
};
