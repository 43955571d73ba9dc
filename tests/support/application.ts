import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { type Browser, chromium, type Page } from 'playwright';

export interface ApplicationOptions {
  /** The folder of an earlier run; a new one is removed when the application ends. */
  readonly userData?: string;
  readonly arguments?: readonly string[];
  readonly environment?: Readonly<Record<string, string>>;
  /** What starts it; by default the script that `npm start` ends in. */
  readonly command?: readonly [program: string, ...rest: string[]];
}

/** Far above what a start takes, even one that builds first: it only ends a test that would hang. */
const PATIENCE_MS = 60_000;

/**
 * A real, running application, driven from outside as a person would. It runs without a screen, unless the environment names one.
 *
 *   await using application = await startApplication();
 *   await application.page.getByRole('button', { name: 'Send' }).click();
 */
export const startApplication = async (options: ApplicationOptions = {}): Promise<ApplicationUnderTest> => {
  const userData = options.userData ?? (await mkdtemp(join(tmpdir(), 'tevu-application-')));
  // another browser may have the port of an earlier run by now
  await rm(portFile(userData), { force: true });
  const application = new ApplicationUnderTest(userData, options);
  try {
    await application.attach();
    return application;
  } catch (failure) {
    await application[Symbol.asyncDispose]();
    throw new Error(`The application did not start.\n${application.output}`, { cause: failure });
  }
};

const START = [process.execPath, join(import.meta.dirname, '../../scripts/start.ts')] as const;

/** Null while the browser is not there yet. */
const connect = async (file: string): Promise<Browser | null> => {
  try {
    const [port] = (await readFile(file, 'utf8')).split('\n');
    return await chromium.connectOverCDP(`http://127.0.0.1:${port}`);
  } catch {
    return null;
  }
};

const portFile = (userData: string): string => join(userData, 'browser', 'DevToolsActivePort');

export class ApplicationUnderTest {
  readonly userData: string;
  /** The exit status; null when a signal ended it. */
  readonly ended: Promise<number | null>;
  readonly #process: ChildProcess;
  readonly #isFolderKept: boolean;
  #browser: Browser | null = null;
  #page: Page | null = null;
  #output = '';

  constructor(userData: string, options: ApplicationOptions) {
    const { userData: keptFolder, arguments: launchArguments = [], environment, command = START } = options;
    const [program, ...rest] = command;
    this.userData = userData;
    this.#isFolderKept = keptFolder !== undefined;
    this.#process = spawn(program, [...rest, '--user-data-dir', userData, ...launchArguments], {
      stdio: ['ignore', 'pipe', 'pipe'],
      env: {
        TEVU_BROWSER: '/usr/bin/chromium',
        ...process.env,
        TEVU_DEV_DEBUG_PORT: '0',
        // Never the person's own program with their account.
        TEVU_CODEX_PATH: 'none',
        // What somebody's own shell sets up can take any time.
        SHELL: '/bin/sh',
        DISPLAY: '',
        WAYLAND_DISPLAY: '',
        ...environment,
      },
    });
    for (const stream of [this.#process.stdout!, this.#process.stderr!]) {
      stream.setEncoding('utf8').on('data', (text: string) => {
        this.#output += text;
      });
    }
    this.ended = new Promise((resolve) => this.#process.once('exit', resolve));
  }

  /** The page of the main window. */
  get page(): Page {
    return this.#page!;
  }

  get browser(): Browser {
    return this.#browser!;
  }

  /** Everything that it has written so far. */
  get output(): string {
    return this.#output;
  }

  get isRunning(): boolean {
    return this.#process.exitCode === null && this.#process.signalCode === null;
  }

  get processId(): number {
    return this.#process.pid!;
  }

  /** Resolves when the main window shows its page. Call it again after a page crashed: Playwright gives such a page up. */
  async attach(): Promise<void> {
    const isAgain = this.#browser !== null;
    const connectAnew = async (): Promise<void> => {
      await this.#browser?.close();
      this.#browser = await this.waitFor(() => connect(portFile(this.userData)));
    };
    await connectAnew();
    this.#page = await this.waitFor(async () => {
      // A connection that came before the reload of a crashed page never gets to see that page.
      if (isAgain && this.pages.length === 0) await delay(200).then(connectAnew);
      return this.pages[0];
    });
    this.#page.context().setDefaultTimeout(PATIENCE_MS);
    await this.#page.waitForLoadState();
  }

  /** The pages of all windows, oldest first. */
  get pages(): Page[] {
    const pages = this.#browser?.contexts().flatMap((context) => context.pages()) ?? [];
    return pages.filter((page) => page.url().startsWith(schemeOrigin('app')));
  }

  /** Asks again and again until there is an answer. Fails when the application ends first. */
  async waitFor<Value>(ask: () => Value | Promise<Value>): Promise<NonNullable<Value>> {
    const deadline = performance.now() + PATIENCE_MS;
    while (performance.now() < deadline) {
      const answer = await ask();
      if (answer) return answer;
      if (!this.isRunning) throw new Error('The application has ended.');
      await delay(20);
    }
    throw new Error('There was no answer.');
  }

  /** Ends it as the system would, and answers its exit status. */
  async stop(): Promise<number | null> {
    this.#process.kill('SIGTERM');
    return this.ended;
  }

  /** Ends it as a crash would. */
  async kill(): Promise<void> {
    this.#process.kill('SIGKILL');
    await this.ended;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#browser?.close().catch(() => {});
    await this.stop();
    if (!this.#isFolderKept) await rm(this.userData, { recursive: true, force: true, maxRetries: 5 });
  }
}
