import type { AgentBackgroundWork } from '@tevu/contracts/runtime-snapshot';
import type { ConversationSubagent } from '@tevu/contracts/turn-records';
import type { ThreadScope } from '../../conversations/provider-threads.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import type { BackgroundWorkList } from './collaborators.ts';

interface Session extends ThreadScope {
  readonly client: AgentProviderClient;
  commands: AgentBackgroundWork['items'];
  /** The turns that are over and whose helpers work on. */
  readonly turns: Set<string>;
}

export interface TurnAtWork extends ThreadScope {
  readonly client: AgentProviderClient;
  readonly externalThreadId: string;
}

/**
 * What goes on after its turn, by the program's session. A chat can have a new session by then, which does not end the work of the
 * one before: it is shown in the same chat.
 */
export class LeftAtWork {
  readonly #list: BackgroundWorkList;
  readonly #sessions = new Map<string, Session>();

  constructor(list: BackgroundWorkList) {
    this.#list = list;
  }

  /** The chat of a session that may have been replaced since. */
  scopeOf(client: AgentProviderClient, externalThreadId: string): ThreadScope | null {
    const session = this.#sessions.get(externalThreadId);
    return session?.client === client ? session : null;
  }

  noteCommands(place: TurnAtWork, commands: AgentBackgroundWork['items']): void {
    const { client, agentId, threadId } = place;
    this.#sessionOf(place).commands = commands;
    const ofChat = [...this.#sessions.values()].filter((one) => one.client === client && one.threadId === threadId);
    this.#list.replace(
      client,
      agentId,
      threadId,
      ofChat.flatMap((one) => one.commands),
    );
    this.#settle(place.externalThreadId);
  }

  noteHelpers(place: TurnAtWork, turnId: string, helpers: readonly ConversationSubagent[]): void {
    const { turns } = this.#sessionOf(place);
    if (helpers.some(({ status }) => status === 'running')) turns.add(turnId);
    else turns.delete(turnId);
    this.#settle(place.externalThreadId);
  }

  /** Null when no helper of the turn is at work. */
  turn(agentId: string, turnId: string): TurnAtWork | null {
    const [externalThreadId, session] =
      [...this.#sessions].find(([, one]) => one.agentId === agentId && one.turns.has(turnId)) ?? [];
    return externalThreadId === undefined || !session ? null : { ...session, externalThreadId };
  }

  clientLost(client: AgentProviderClient): void {
    for (const [id, session] of this.#sessions) if (session.client === client) this.#sessions.delete(id);
  }

  #sessionOf({ client, externalThreadId, agentId, threadId }: TurnAtWork): Session {
    const known = this.#sessions.get(externalThreadId);
    if (known?.client === client) return known;
    const session: Session = { client, agentId, threadId, commands: [], turns: new Set() };
    this.#sessions.set(externalThreadId, session);
    return session;
  }

  #settle(externalThreadId: string): void {
    const session = this.#sessions.get(externalThreadId);
    if (session?.commands.length === 0 && session.turns.size === 0) this.#sessions.delete(externalThreadId);
  }
}
