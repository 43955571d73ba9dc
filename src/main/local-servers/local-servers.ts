import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { endProcessTree, spawnChild } from '../../backend/core/processes/child-process.ts';
import type { SecretCipher } from '../../backend/core/sealed-secrets.ts';
import { checkedServerName } from '../../backend/team/host/host-identity.ts';
import { randomToken } from '../../backend/team/host-keys.ts';
import type { LocalServerAccess } from '../../backend/team/joined/joined-servers.ts';
import type { BuildInfo } from '../build-info.ts';
import { LOCAL_OWNER } from '../team-api/team-host.ts';
import { LOCAL_SERVER_LIMIT, type LocalServerEntry, LocalServerList, limitReached } from './local-server-list.ts';
import { type LocalServerReady, type LocalServerStart, parseReadyLine } from './messages.ts';

const logger = createTevuLogger('local-servers');

/** Time for a server to end its agents, before it is ended with them. */
const STOP_GRACE_MS = 8000;
const RESTART_DELAY_MS = 2000;
const RESTART_WINDOW_MS = 10 * 60_000;
const RESTART_LIMIT = 5;

export interface LocalServersOptions {
  readonly userData: string;
  readonly build: BuildInfo;
  readonly cipher: SecretCipher;
  /** Puts a running server among those that the person uses, and takes it away. */
  readonly attach: (server: LocalServerAccess) => Promise<void>;
  readonly detach: (serverId: string) => Promise<void>;
  readonly restartDelayMs?: number;
}

interface Running {
  readonly child: ChildProcessWithoutNullStreams;
  /** The parent ended it itself. */
  isStopping: boolean;
}

/** An application must not hand on what was meant for it alone. */
const childEnvironment = (): NodeJS.ProcessEnv =>
  Object.fromEntries(
    Object.entries(process.env).filter(
      ([name]) =>
        !/^(?:TEVU_DEV_|TEVU_LOCAL_SERVER_|TEVU_SERVER|TEVU_TEAM_API_PORT$|NODE_OPTIONS$|ELECTRON_RUN_AS_NODE$)/i.test(name),
    ),
  );

// TODO(account): other people reach a local server once an account has published it, through this process.

/** Further servers on this computer. Each is a process of its own, with its own folder, which ends with this one. */
export class LocalServers {
  readonly #options: LocalServersOptions;
  readonly #list: LocalServerList;
  readonly #running = new Map<string, Running>();
  readonly #starts = new Map<string, Promise<LocalServerReady>>();
  readonly #exits = new Map<string, readonly number[]>();
  readonly #restarts = new Map<string, NodeJS.Timeout>();
  #isStopped = false;

  constructor(options: LocalServersOptions) {
    this.#options = options;
    this.#list = new LocalServerList(join(options.userData, 'local-servers.json'));
  }

  get entries(): readonly LocalServerEntry[] {
    return this.#list.entries;
  }

  /** All that were there when the application was closed. */
  async open(): Promise<void> {
    await this.#list.load();
    for (const entry of this.#list.entries) this.#startInBackground(entry);
  }

  /** Answers the id under which the person uses it. */
  async create(givenName: string): Promise<string> {
    const name = checkedServerName(givenName);
    if (this.#list.entries.length >= LOCAL_SERVER_LIMIT) throw limitReached();
    const encryptedSecret = Buffer.from(this.#options.cipher.encrypt(randomToken())).toString('base64');
    const entry: LocalServerEntry = {
      id: randomUUID(),
      name,
      createdAt: new Date().toISOString(),
      encryptedSecret,
      serverId: null,
      fingerprint: null,
      publicKey: null,
    };
    await this.#list.add(entry);
    try {
      return (await this.#startIfStopped(entry)).serverId;
    } catch (failure) {
      await this.#forgetUnstarted(entry.id);
      throw failure;
    }
  }

  async #forgetUnstarted(id: string): Promise<void> {
    if (this.#list.entries.find((one) => one.id === id)?.serverId !== null) return;
    try {
      await this.#remove(id);
    } catch (failure) {
      logger.warn('A server that did not start could not be removed.', failure);
    }
  }

  async restart(serverId: string): Promise<void> {
    const entry = this.#require(serverId);
    await this.#stop(entry.id);
    await this.#startIfStopped(entry);
  }

  /** With everything that it holds. */
  async delete(serverId: string): Promise<void> {
    const { id } = this.#require(serverId);
    await this.#remove(id);
    await this.#options.detach(serverId);
  }

  async #remove(id: string): Promise<void> {
    await this.#stop(id);
    await this.#list.remove(id);
    await rm(this.#folderOf(id), { recursive: true, force: true });
  }

  #require(serverId: string): LocalServerEntry {
    const entry = this.#list.entries.find((one) => one.serverId === serverId);
    if (entry === undefined) throw new Error(sourceText('error.team.serverNotActive'));
    return entry;
  }

  #folderOf(id: string): string {
    return join(this.#options.userData, 'local-servers', id);
  }

  #startInBackground(entry: LocalServerEntry): void {
    this.#startIfStopped(entry).catch((failure) => logger.warn('A server on this computer did not start.', failure));
  }

  /** Whoever asks while it starts waits for the same start. */
  #startIfStopped(entry: LocalServerEntry): Promise<LocalServerReady> {
    const known = this.#starts.get(entry.id);
    if (known) return known;
    const started = this.#start(entry);
    this.#starts.set(entry.id, started);
    return started;
  }

  async #start(entry: LocalServerEntry): Promise<LocalServerReady> {
    const { build, cipher } = this.#options;
    const ownerSecret = cipher.decrypt(Buffer.from(entry.encryptedSecret, 'base64'));
    const script = fileURLToPath(new URL('./child.ts', import.meta.url));
    const child = spawnChild(
      { command: process.execPath, args: [script, '--user-data-dir', this.#folderOf(entry.id)] },
      { env: childEnvironment() },
    );
    const running: Running = { child, isStopping: false };
    this.#running.set(entry.id, running);
    child.stderr.resume();
    const start: LocalServerStart = { serverName: entry.name, ownerSecret, build };
    child.stdin.write(`${JSON.stringify(start)}\n`);

    const ready = await new Promise<LocalServerReady>((resolve, reject) => {
      const lines = createInterface({ input: child.stdout });
      lines.on('line', (line) => {
        try {
          const server = parseReadyLine(line);
          if (server) resolve(server);
        } catch (failure) {
          reject(failure);
        }
      });
      child.once('error', reject);
      child.once('exit', (code, signal) => {
        this.#exited(entry, running, code, signal);
        reject(new Error(`The server ended while it started (code ${code ?? 'none'}, signal ${signal ?? 'none'}).`));
      });
    });
    const { fingerprint, publicKey, serverId } = ready;
    await this.#list.change(entry.id, { fingerprint, publicKey, serverId });
    const isCurrent = () => this.#running.get(entry.id) === running && !running.isStopping;
    const { apiUrl } = ready;
    const access = { serverId, apiUrl, fingerprint, publicKey, username: LOCAL_OWNER, password: ownerSecret, isCurrent };
    await this.#options.attach(access);
    return ready;
  }

  #exited(entry: LocalServerEntry, running: Running, code: number | null, signal: string | null): void {
    if (this.#running.get(entry.id) !== running) return;
    this.#running.delete(entry.id);
    this.#starts.delete(entry.id);
    if (running.isStopping || this.#isStopped) return;
    logger.warn(`A server on this computer stopped (code ${code ?? 'none'}, signal ${signal ?? 'none'}).`);
    // What its agents started may go on.
    Effect.runFork(endProcessTree(running.child));
    const { serverId } = this.#list.entries.find(({ id }) => id === entry.id) ?? entry;
    if (serverId !== null) {
      this.#options.detach(serverId).catch((failure) => logger.warn('A stopped server is still in the list.', failure));
    }
    this.#restartLater(entry);
  }

  #restartLater(entry: LocalServerEntry): void {
    const now = Date.now();
    const exits = [...(this.#exits.get(entry.id) ?? []).filter((at) => now - at < RESTART_WINDOW_MS), now];
    this.#exits.set(entry.id, exits);
    if (exits.length > RESTART_LIMIT || this.#restarts.has(entry.id)) return;
    const restart = () => {
      this.#restarts.delete(entry.id);
      if (this.#list.entries.some(({ id }) => id === entry.id)) this.#startInBackground(entry);
    };
    this.#restarts.set(entry.id, setTimeout(restart, this.#options.restartDelayMs ?? RESTART_DELAY_MS));
  }

  async #stop(id: string): Promise<void> {
    clearTimeout(this.#restarts.get(id));
    this.#restarts.delete(id);
    const running = this.#running.get(id);
    if (running === undefined) return;
    running.isStopping = true;
    const { child } = running;
    const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()));
    // The end of the pipe asks it to stop, on every system.
    child.stdin.end();
    const late = new Promise<void>((resolve) => setTimeout(resolve, STOP_GRACE_MS).unref());
    await Promise.race([ended, late]);
    await Effect.runPromise(endProcessTree(child));
    this.#running.delete(id);
    this.#starts.delete(id);
  }

  async close(): Promise<void> {
    this.#isStopped = true;
    await Promise.all([...this.#running.keys(), ...this.#restarts.keys()].map((id) => this.#stop(id)));
  }
}
