import { type ChildProcess, execFile, spawn } from 'node:child_process';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { eventually } from './eventually.ts';

const run = promisify(execFile);

/** Each pixel as `0xRRGGBB`, row by row. */
export interface Picture {
  readonly width: number;
  readonly pixels: Uint32Array;
}

/**
 * A screen with a window manager, for what only shows in a real window: a person's keys and clicks arrive through the system,
 * and no debugger changes what the browser does. Needs Xvfb, openbox and xdotool.
 */
export class Screen {
  readonly display: string;
  readonly #folder: string;
  readonly #programs: readonly ChildProcess[];

  static async open(): Promise<Screen> {
    const folder = await mkdtemp(join(tmpdir(), 'tevu-screen-'));
    const arguments_ = ['-displayfd', '3', '-nolisten', 'tcp', '-screen', '0', '1280x800x24', '-fbdir', folder];
    const server = spawn('Xvfb', arguments_, { stdio: ['ignore', 'ignore', 'ignore', 'pipe'] });
    // The number comes with a line end, after which the server closes the pipe.
    const display = `:${(await text(server.stdio[3] as NodeJS.ReadableStream)).trim()}`;
    const manager = spawn('openbox', { stdio: 'ignore', env: { ...process.env, DISPLAY: display } });
    const screen = new Screen(display, folder, [manager, server]);
    await eventually(() => screen.control('get_num_desktops'));
    return screen;
  }

  private constructor(display: string, folder: string, programs: readonly ChildProcess[]) {
    this.display = display;
    this.#folder = folder;
    this.#programs = programs;
  }

  /** Runs xdotool, which is the person's hands, and answers what it prints. */
  async control(...words: string[]): Promise<string> {
    const { stdout } = await run('xdotool', words, { env: { ...process.env, DISPLAY: this.display } });
    return stdout.trim();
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
