import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { setTimeout as delay } from 'node:timers/promises';
import { promisify } from 'node:util';

const run = promisify(execFile);

/** What a program says through its third descriptor once it is ready. */
const firstLine = async ({ stdio }: ChildProcess): Promise<string> => {
  for await (const line of createInterface(stdio[3] as Readable)) return line;
  throw new Error('The program ended before it was ready.');
};

/** Each pixel as `0xRRGGBB`, row by row. */
export interface Picture {
  readonly width: number;
  readonly pixels: Uint32Array;
}

/**
 * A screen with a window manager and a message bus of its own, for what only shows in a real window: a person's keys and clicks
 * arrive through the system, and no debugger changes what the browser does. Needs the `SCREEN_PROGRAMS`.
 */
export class Screen {
  /** What a program needs to appear here. */
  readonly environment: Readonly<Record<string, string>>;
  readonly #folder: string;
  readonly #programs: ChildProcess[];

  static async open(): Promise<Screen> {
    const folder = await mkdtemp(join(tmpdir(), 'tevu-screen-'));
    const words = ['-displayfd', '3', '-nolisten', 'tcp', '-screen', '0', '1280x800x24', '-fbdir', folder];
    const server = spawn('Xvfb', words, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
    const bus = spawn('dbus-daemon', ['--session', '--nofork', '--print-address=3'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    });
    const [display, address] = await Promise.all([server, bus].map(firstLine));
    const environment = { DISPLAY: `:${display}`, DBUS_SESSION_BUS_ADDRESS: address! };
    const screen = new Screen(environment, folder, [bus, server]);
    screen.start('openbox');
    // Until the window manager is there.
    while ((await screen.control('get_num_desktops').catch(() => null)) === null) await delay(20);
    return screen;
  }

  private constructor(environment: Screen['environment'], folder: string, programs: ChildProcess[]) {
    this.environment = environment;
    this.#folder = folder;
    this.#programs = programs;
  }

  /** Starts a program that ends with the screen. */
  start(program: string, ...words: string[]): void {
    this.#programs.unshift(spawn(program, words, { stdio: 'ignore', env: { ...process.env, ...this.environment } }));
  }

  /** Runs a program to its end, and answers what it prints. */
  async run(program: string, ...words: string[]): Promise<string> {
    const { stdout } = await run(program, words, { env: { ...process.env, ...this.environment } });
    return stdout.trim();
  }

  /** Moves the person's hands. */
  control(...words: string[]): Promise<string> {
    return this.run('xdotool', ...words);
  }

  /** Reads the server's own memory, which has the format of xwd: a head of 32-bit numbers, a table of colours, the pixels. */
  async picture(): Promise<Picture> {
    const file = await readFile(join(this.#folder, 'Xvfb_screen0'));
    const [headLength, width, height, lineLength, colours] = [0, 4, 5, 12, 19].map((field) => file.readUInt32BE(field * 4));
    const start = headLength! + colours! * 12;
    const pixels = new Uint32Array(width! * height!);
    for (let index = 0; index < pixels.length; index++) {
      const place = start + Math.floor(index / width!) * lineLength! + (index % width!) * 4;
      pixels[index] = file.readUInt32LE(place) & 0xffffff;
    }
    return { width: width!, pixels };
  }

  /** How many pixels have exactly this colour. */
  async count(colour: number): Promise<number> {
    const { pixels } = await this.picture();
    return pixels.reduce((count, pixel) => (pixel === colour ? count + 1 : count), 0);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    for (const program of this.#programs) {
      const ended = new Promise((resolve) => program.once('exit', resolve));
      if (program.exitCode === null && program.signalCode === null) {
        program.kill();
        await ended;
      }
    }
    await rm(this.#folder, { recursive: true, force: true });
  }
}
