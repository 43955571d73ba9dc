import { type ChildProcess, spawn, spawnSync } from 'node:child_process';
import { existsSync, mkdirSync, readlinkSync, rmSync } from 'node:fs';
import { hostname } from 'node:os';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { type BrowserSettings, browserFlags } from './browser-flags.ts';
import { DevToolsPipe } from './pipe.ts';

/** How long an earlier browser may take to let go of the profile. */
const PROFILE_WAIT_MILLISECONDS = 10_000;
/** How long the browser may take to end by itself, saving what its pages have stored. */
const STOP_MILLISECONDS = 5000;
const KEPT_OUTPUT = 4096;

export interface BrowserEnd {
  /** False when the browser crashed or was killed. */
  readonly isExpected: boolean;
  readonly code: number | null;
  readonly signal: string | null;
}

export class BrowserStartError extends Error {
  /** What the program said, or how it ended. */
  readonly reason: string;

  constructor(program: string, reason: string) {
    super(`The browser ${program} did not start: ${reason}`);
    this.name = 'BrowserStartError';
    this.reason = `${program}: ${reason}`;
  }
}

/** The running browser. It ends when it is stopped, and also when this process ends, however that happens. */
export class Chromium {
  readonly pipe: DevToolsPipe;
  readonly ended: Promise<BrowserEnd>;
  readonly #process: ChildProcess;
  #output = '';
  #hear: (text: string) => void = () => {};
  #isStopping = false;

  /** Starts the browser program on a profile. Whoever calls owns the profile: one browser can run on each. */
  static async start(program: string, settings: BrowserSettings): Promise<Chromium> {
    mkdirSync(settings.profile, { recursive: true, mode: 0o700 });
    removeForeignLock(settings.profile);
    const patience = performance.now() + PROFILE_WAIT_MILLISECONDS;
    for (;;) {
      const browser = new Chromium(program, settings);
      try {
        await browser.pipe.browser.send('Browser.getVersion');
        return browser;
      } catch {
        const { code, signal } = await browser.ended;
        // an orderly end at the start means that the profile's earlier browser, left by a killed process, is still closing
        if (code !== 0 || performance.now() > patience) {
          const reason = [signal ?? (code === null ? '' : `status ${code}`), browser.#output.trim()].filter(Boolean).join(', ');
          throw new BrowserStartError(program, reason);
        }
        await delay(100);
      }
    }
  }

  /** Tells what the browser writes about its own troubles, also what it has written so far. */
  hear(listener: (text: string) => void): void {
    this.#hear = listener;
    if (this.#output !== '') listener(this.#output);
  }

  private constructor(program: string, settings: BrowserSettings) {
    this.#process = spawn(behindWrapper(program), browserFlags(settings), {
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
      // its own group, so that a terminal's interrupt reaches only this process, which then ends the browser in order
      detached: process.platform !== 'win32',
      env: { ...process.env, BREAKPAD_DUMP_LOCATION: join(settings.profile, 'crashes') },
    });
    const [, , errors, output, input] = this.#process.stdio;
    (errors as Readable).setEncoding('utf8').on('data', (text: string) => {
      this.#output = (this.#output + text).slice(-KEPT_OUTPUT);
      this.#hear(text);
    });
    this.pipe = new DevToolsPipe(output as Writable, input as Readable);
    this.ended = new Promise((resolve) => {
      const end = (code: number | null, signal: string | null) => resolve({ isExpected: this.#isStopping, code, signal });
      this.#process.once('exit', end).once('error', (failure) => {
        this.#output = failure.message;
        end(null, null);
      });
    });
  }

  async stop(): Promise<void> {
    this.#isStopping = true;
    this.pipe.browser.send('Browser.close').catch(() => {});
    const deadline = setTimeout(() => this.#kill(), STOP_MILLISECONDS);
    await this.ended;
    clearTimeout(deadline);
  }

  #kill(): void {
    const { pid } = this.#process;
    if (pid === undefined) return;
    if (process.platform === 'win32') spawnSync('taskkill', ['/pid', String(pid), '/t', '/f']);
    else {
      try {
        process.kill(-pid, 'SIGKILL');
      } catch {
        // it has just ended
      }
    }
  }
}

/** Debian starts the browser by a script that looks for settings which do not count here, and takes its time for it. */
const behindWrapper = (program: string): string => {
  const own = '/usr/lib/chromium/chromium';
  return ['chromium', '/usr/bin/chromium'].includes(program) && existsSync(own) ? own : program;
};

/** A profile that was copied from another computer, or whose computer was renamed, carries a lock that nobody will ever open. */
const removeForeignLock = (profile: string): void => {
  const lock = join(profile, 'SingletonLock');
  try {
    if (!readlinkSync(lock).startsWith(`${hostname()}-`)) rmSync(lock);
  } catch {
    // no lock
  }
};
