import { randomBytes } from 'node:crypto';
import { chmodSync, closeSync, mkdirSync, mkdtempSync, openSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { setTimeout as delay } from 'node:timers/promises';
import type { Subscribe } from './subscription.ts';

/** What a start of the application was asked to do. */
export interface Launch {
  readonly arguments: readonly string[];
  readonly workingDirectory: string;
}

/** A unix socket's path may hold 103 bytes on macOS and 107 on Linux; Node cuts a longer one silently. */
const LONGEST_SOCKET_PATH = 103;
const TEMPORARY_PREFIX = 'tevu-instance-';
const LARGEST_LAUNCH_BYTES = 1_048_576;
const RETRY_MILLISECONDS = 25;

/**
 * Makes this process the one that owns a folder, or hands its launch to the owner and answers null: then there is nothing left
 * to do but to exit. Every launch reaches exactly one owner, once, also when many start together or the owner is just ending.
 *
 * The lock is the system's own file lock, taken through SQLite: it ends with the process, however that ends, so there is never
 * a stale one. The owner's address lies beside it and only tells where to hand over.
 */
export const claimInstance = async (folder: string, launch: Launch): Promise<InstanceLock | null> => {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const addressFile = join(folder, 'instance-address');
  for (;;) {
    const lock = takeFileLock(join(folder, 'instance-lock'));
    if (lock) return InstanceLock.open(folder, addressFile, lock);
    if (await handOver(addressFile, launch)) return null;
    await delay(RETRY_MILLISECONDS);
  }
};

/** The lock of the one running instance, and the launches that others hand to it. */
export class InstanceLock {
  readonly #lock: DatabaseSync;
  readonly #server: Server;
  readonly #address: string;
  readonly #waiting: Launch[] = [];
  #listener: ((launch: Launch) => void) | null = null;
  #isRefusing = false;

  private constructor(lock: DatabaseSync, server: Server, address: string) {
    this.#lock = lock;
    this.#server = server;
    this.#address = address;
    server.on('connection', (socket) => this.#receive(socket));
  }

  static async open(folder: string, addressFile: string, lock: DatabaseSync): Promise<InstanceLock> {
    removeTemporaryAddress(readAddress(addressFile));
    const address = newAddress(folder);
    const server = createServer();
    await new Promise<void>((resolve, reject) => server.once('error', reject).listen(address, resolve));
    server.unref();
    const instance = new InstanceLock(lock, server, address);
    const unfinished = `${addressFile}.new`;
    writeFileSync(unfinished, address, { mode: 0o600 });
    renameSync(unfinished, addressFile);
    return instance;
  }

  /** Hears every later launch, in order; those that came before the first listener are told at once. One listener at a time. */
  readonly onLaunch: Subscribe<Launch> = (listener) => {
    this.#listener = listener;
    for (const launch of this.#waiting.splice(0)) listener(launch);
    return () => {
      if (this.#listener === listener) this.#listener = null;
    };
  };

  /** The owner will let go soon: launches from now on wait, and then own the folder themselves. */
  refuseLaunches(): void {
    this.#isRefusing = true;
  }

  /** Lets the next launch own the folder. */
  release(): void {
    this.#server.close();
    removeTemporaryAddress(this.#address);
    if (this.#lock.isOpen) this.#lock.close();
  }

  #receive(socket: Socket): void {
    let text = '';
    socket.setEncoding('utf8').setTimeout(5000, () => socket.destroy());
    socket.on('error', () => socket.destroy());
    socket.on('data', (chunk: string) => {
      text += chunk;
      if (text.length > LARGEST_LAUNCH_BYTES) return socket.destroy();
      if (!text.endsWith('\n')) return;
      const launch = readLaunch(text);
      // an owner that has let go leaves the launch to its sender, who then owns the folder itself
      if (!launch || this.#isRefusing || !this.#lock.isOpen) return socket.destroy();
      socket.end('taken\n');
      if (this.#listener) this.#listener(launch);
      else this.#waiting.push(launch);
    });
  }
}

const takeFileLock = (path: string): DatabaseSync | null => {
  // whoever can read the file can hold it too, and the application would never start
  closeSync(openSync(path, 'a', 0o600));
  chmodSync(path, 0o600);
  const lock = new DatabaseSync(path, { timeout: 0 });
  try {
    lock.exec('PRAGMA journal_mode = MEMORY; BEGIN EXCLUSIVE');
    return lock;
  } catch (failure) {
    lock.close();
    // SQLITE_BUSY: another process holds it
    if ((failure as { errcode?: number }).errcode === 5) return null;
    throw failure;
  }
};

const readAddress = (addressFile: string): string | null => {
  try {
    return readFileSync(addressFile, 'utf8');
  } catch {
    return null;
  }
};

/** Also that of an owner that was killed. */
const removeTemporaryAddress = (address: string | null): void => {
  const folder = dirname(address ?? '');
  const isOurs = dirname(folder) === tmpdir() && basename(folder).startsWith(TEMPORARY_PREFIX);
  if (isOurs) rmSync(folder, { recursive: true, force: true });
};

const newAddress = (folder: string): string => {
  if (process.platform === 'win32') return `\\\\.\\pipe\\tevu-${randomBytes(16).toString('hex')}`;
  const beside = join(folder, 'instance-socket');
  if (Buffer.byteLength(beside) > LONGEST_SOCKET_PATH) return join(mkdtempSync(join(tmpdir(), TEMPORARY_PREFIX)), 'socket');
  rmSync(beside, { force: true });
  return beside;
};

const readLaunch = (text: string): Launch | null => {
  try {
    const value = JSON.parse(text) as Partial<Launch> | null;
    const isLaunch =
      typeof value?.workingDirectory === 'string' &&
      Array.isArray(value.arguments) &&
      value.arguments.every((argument) => typeof argument === 'string');
    return isLaunch ? { arguments: value.arguments!, workingDirectory: value.workingDirectory! } : null;
  } catch {
    return null;
  }
};

/** False when nobody took the launch: the owner is not listening yet, or not any more. */
const handOver = (addressFile: string, launch: Launch): Promise<boolean> =>
  new Promise((resolve) => {
    const address = readAddress(addressFile);
    if (address === null) return resolve(false);
    let answer = '';
    const socket = connect(address, () => socket.write(`${JSON.stringify(launch)}\n`));
    socket.setEncoding('utf8').on('data', (chunk: string) => {
      answer += chunk;
    });
    socket.on('error', () => {}).on('close', () => resolve(answer === 'taken\n'));
  });
