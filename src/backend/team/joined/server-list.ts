import { randomUUID } from 'node:crypto';
import type {
  CancelledSelection,
  CommittedSelection,
  PreparedSelection,
  SelectionIntent,
  SelectionWish,
  SupersededSelection,
} from '@tevu/contracts/server-selection';
import { LOCAL_SERVER_ID, type ServerSummary } from '@tevu/contracts/servers';
import { sourceText } from '@tevu/i18n/source-text';
import type { JoinedServers } from './joined-servers.ts';

const THIS_COMPUTER: Omit<ServerSummary, 'active' | 'activeRevision'> = {
  id: LOCAL_SERVER_ID,
  name: 'Local',
  kind: 'local',
  state: 'online',
  role: null,
  apiUrl: null,
  logoUrl: null,
  remoteDesktopAvailable: false,
  notificationLevel: 'all',
  notificationsMuted: false,
  notificationsMutedUntil: null,
  compatibility: null,
  issue: null,
};

/**
 * The servers of the person, and which of them the windows show. Every change of that choice gets the next number: a window
 * tells by it which of two lists is newer, and a choice that was prepared on an older number no longer counts.
 */
export class ServerList {
  readonly #joined: JoinedServers;
  readonly #listeners = new Set<(servers: ServerSummary[]) => void>();
  #activeId: string = LOCAL_SERVER_ID;
  #revision = 0;
  #intent: { readonly id: string; readonly serverId: string } | null = null;

  constructor(joined: JoinedServers) {
    this.#joined = joined;
    joined.subscribe(() => (this.#has(this.#activeId) ? this.#announce() : this.select(LOCAL_SERVER_ID)));
  }

  get activeId(): string {
    return this.#activeId;
  }

  list(): ServerSummary[] {
    return [THIS_COMPUTER, ...this.#joined.summaries()].map((server) => ({
      ...server,
      active: server.id === this.#activeId,
      activeRevision: this.#revision,
    }));
  }

  select(serverId: string): ServerSummary[] {
    if (!this.#has(serverId)) throw new Error(sourceText('error.remote.signalPermissionDenied'));
    this.#activeId = serverId;
    this.#supersede();
    return this.list();
  }

  /** For a window that needs time to leave the server that it shows. */
  prepare({ serverId, expectedActiveRevision }: SelectionWish): PreparedSelection | SupersededSelection {
    if (expectedActiveRevision !== this.#revision || !this.#has(serverId)) return this.#superseded();
    this.#intent = { id: randomUUID(), serverId };
    return { status: 'prepared', intentId: this.#intent.id, expectedActiveRevision, servers: this.list() };
  }

  commit({ intentId, expectedActiveRevision }: SelectionIntent): CommittedSelection | SupersededSelection {
    const intent = this.#intent;
    if (intent?.id !== intentId || expectedActiveRevision !== this.#revision || !this.#has(intent.serverId)) {
      return this.#superseded();
    }
    return { status: 'committed', servers: this.select(intent.serverId) };
  }

  cancel({ intentId }: CancelledSelection): ServerSummary[] {
    if (intentId === undefined) this.#supersede();
    else if (intentId === this.#intent?.id) this.#intent = null;
    return this.list();
  }

  subscribe(listener: (servers: ServerSummary[]) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  #has(serverId: string): boolean {
    return serverId === LOCAL_SERVER_ID || this.#joined.summaries().some(({ id }) => id === serverId);
  }

  /** What any window expected or prepared no longer holds. */
  #supersede(): void {
    this.#intent = null;
    this.#revision += 1;
    this.#announce();
  }

  #superseded(): SupersededSelection {
    return { status: 'superseded', servers: this.list() };
  }

  #announce(): void {
    const servers = this.list();
    for (const listener of this.#listeners) listener(servers);
  }
}
