import type { Decoder } from '@tevu/contracts/decoder-kit';
import { channelOf } from '@tevu/contracts/ipc-endpoints/endpoint';
import {
  type CommittedSelection,
  decodeCommitServerSelection,
  decodePrepareServerSelection,
  type PreparedSelection,
} from '@tevu/contracts/server-selection';
import { decodeServer, decodeServers, LOCAL_SERVER_ID, type ServerSummary } from '@tevu/contracts/servers';

/** Requests after which another server may be the active one. */
const MOVES: ReadonlySet<string> = new Set(
  ['select', 'prepareSelectionIntent', 'commitSelectionIntent', 'cancelSelectionIntent', 'remove'].map((key) =>
    channelOf('servers', key),
  ),
);

/**
 * Which server this window shows. The main process keeps the choice for all windows and numbers its changes, so a list that
 * is older than what is known here changes nothing. A chat window stays on its own server for as long as it is open.
 */
export class ServerSelection {
  readonly #pinnedServerId: string | null;
  readonly #readList: () => Promise<unknown>;
  /** Requests that may still move the selection. */
  readonly #moves = new Set<Promise<unknown>>();
  #shownServerId: string;
  #confirmed: { readonly id: string; readonly revision: number } | null = null;
  #servers: ServerSummary[] = [];

  constructor(pinnedServerId: string | null, readList: () => Promise<unknown>) {
    this.#pinnedServerId = pinnedServerId;
    this.#shownServerId = pinnedServerId ?? LOCAL_SERVER_ID;
    this.#readList = readList;
  }

  /** The server that a request is for when the page names none. */
  get serverId(): string {
    return this.#shownServerId;
  }

  /** Passes what the main process tells through the selection, when it speaks of servers. */
  adopt<Answer>(decode: Decoder<Answer>, answer: Answer): Answer | Promise<Answer> {
    const adopt = this.#adopters.get(decode) as ((answer: Answer) => Answer | Promise<Answer>) | undefined;
    return adopt ? adopt(answer) : answer;
  }

  /** Answers the newest list that is known, as this window sees it. */
  readonly #take = (servers: ServerSummary[]): ServerSummary[] => {
    const active = servers.find((server) => server.active);
    const revision = active?.activeRevision;
    if (this.#confirmed) {
      const { id, revision: known } = this.#confirmed;
      if (revision === undefined || revision < known || (revision === known && active?.id !== id)) return this.#servers;
    }
    if (active && revision !== undefined) this.#confirmed = { id: active.id, revision };
    const own = this.#pinnedServerId;
    this.#shownServerId = own ?? active?.id ?? LOCAL_SERVER_ID;
    this.#servers = own === null ? servers : servers.map((server) => ({ ...server, active: server.id === own }));
    return this.#servers;
  };
  readonly #takeWithin = <Result extends PreparedSelection | CommittedSelection>(result: Result): Result => ({
    ...result,
    servers: this.#take(result.servers),
  });
  /** The main process answers with one server alone when that one is new or has changed: the list tells whether it is active. */
  readonly #findInList = async (server: ServerSummary): Promise<ServerSummary> => {
    await this.#reread();
    const listed = this.#servers.find(({ id }) => id === server.id);
    return listed ?? { ...server, active: server.id === this.#shownServerId };
  };
  readonly #adopters = new Map<unknown, unknown>([
    [decodeServers, this.#take],
    [decodePrepareServerSelection, this.#takeWithin],
    [decodeCommitServerSelection, this.#takeWithin],
    [decodeServer, this.#findInList],
  ]);

  async #reread(): Promise<void> {
    try {
      this.#take(decodeServers(await this.#readList()));
    } catch {
      // The newest list that is known stays.
    }
  }

  /** Keeps an eye on a request that may move the selection. Whoever sees it fail has the list as it really is. */
  async follow<Answer>(channel: string, request: () => Promise<Answer>): Promise<Answer> {
    if (!MOVES.has(channel)) return request();
    const move = request().catch(async (failure: unknown) => {
      await this.#reread();
      throw failure;
    });
    this.#moves.add(move);
    try {
      return await move;
    } finally {
      this.#moves.delete(move);
    }
  }

  /**
   * The server that a request expects to be the active one, once no choice is under way any more. Fails when the window has
   * left the server that it showed at the time of the call.
   */
  async expectedServerId(): Promise<string> {
    const expected = this.#shownServerId;
    while (this.#moves.size > 0) await Promise.allSettled(this.#moves);
    if (this.#shownServerId !== expected) throw new Error('The active server changed before the request.');
    return expected;
  }
}
