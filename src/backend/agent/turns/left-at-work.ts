import { cutText } from '@tevu/contracts/clip-text';
import type { AgentBackgroundWork } from '@tevu/contracts/runtime-snapshot';
import type { ConversationSubagent } from '@tevu/contracts/turn-records';
import type { ThreadScope } from '../../conversations/provider-threads.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import type { BackgroundWorkList } from './collaborators.ts';

type Items = AgentBackgroundWork['items'];
const TITLE_LIMIT = 240;
const MOST_ITEMS = 50;

interface Session extends ThreadScope {
  readonly client: AgentProviderClient;
  commands: Items;
  /** By turn that is over, its helpers that work on. */
  readonly helpers: Map<string, Items>;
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

  noteCommands(place: TurnAtWork, commands: Items): void {
    this.#sessionOf(place).commands = commands;
    this.#show(place);
  }

  noteHelpers(place: TurnAtWork, turnId: string, subagents: readonly ConversationSubagent[]): void {
    const { helpers } = this.#sessionOf(place);
    const atWork = subagents
      .filter(({ status }) => status === 'running')
      .map(({ id, title, agentType, startedAt }) => {
        return { id, kind: 'agent' as const, title: cutText(title || agentType || '', TITLE_LIMIT), startedAt };
      });
    if (atWork.length > 0) helpers.set(turnId, atWork);
    else helpers.delete(turnId);
    this.#show(place);
  }

  #show({ client, agentId, threadId, externalThreadId }: TurnAtWork): void {
    const ofChat = [...this.#sessions.values()].filter((one) => one.client === client && one.threadId === threadId);
    const items = ofChat.flatMap(({ helpers, commands }) => [...[...helpers.values()].flat(), ...commands]);
    this.#list.replace(client, agentId, threadId, items.slice(0, MOST_ITEMS));
    const session = this.#sessions.get(externalThreadId);
    if (session?.commands.length === 0 && session.helpers.size === 0) this.#sessions.delete(externalThreadId);
  }

  /** Null when no helper of the turn is at work. */
  turn(agentId: string, turnId: string): TurnAtWork | null {
    const [externalThreadId, session] =
      [...this.#sessions].find(([, one]) => one.agentId === agentId && one.helpers.has(turnId)) ?? [];
    return externalThreadId === undefined || !session ? null : { ...session, externalThreadId };
  }

  clientLost(client: AgentProviderClient): void {
    for (const [id, session] of this.#sessions) if (session.client === client) this.#sessions.delete(id);
  }

  #sessionOf({ client, externalThreadId, agentId, threadId }: TurnAtWork): Session {
    const known = this.#sessions.get(externalThreadId);
    if (known?.client === client) return known;
    const session: Session = { client, agentId, threadId, commands: [], helpers: new Map() };
    this.#sessions.set(externalThreadId, session);
    return session;
  }
}
