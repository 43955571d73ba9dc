import { isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import type { Conversations } from '../../../conversations/conversations.ts';
import type { StagedTurnCursor } from '../../../conversations/provider-history-store.ts';
import type { ProviderSession } from '../../../conversations/provider-sessions.ts';
import { causeHelpers, wrappingFailure } from '../../../core/effect-boundary.ts';
import type { MailboxStore } from '../../../mailbox/mailbox-store.ts';
import type { AgentProviderClient, HistoryFragment, ThreadItem } from '../../../providers/clients/contract.ts';
import type { PromptTexts } from '../collaborators.ts';
import { type HistoryPlace, historyMessage, spokenItems } from './history-messages.ts';
import { type ShownItem, TurnMerge } from './merge-history.ts';

export class HistoryImportFailed extends wrappingFailure('HistoryImportFailed') {}
const { rewrap, sync } = causeHelpers(HistoryImportFailed);

const PAGE = 50;
/** A session that ends its program is not read a third time: other agents run on the same one. */
const DEADLY = 2;

export interface HistorySource {
  readonly client: AgentProviderClient;
  readonly session: ProviderSession;
  readonly agentId: string;
  readonly cwd: string;
  /** Turns from this time on are read even when the chat has them. Milliseconds since the epoch. */
  readonly since?: number;
}

/** A turn that the chat lacked, as the program remembers it. */
export interface RememberedTurn {
  readonly turnId: string;
  /** "inProgress" while it runs. */
  readonly status: string;
  /** Seconds since the epoch; 0 when the program does not say. */
  readonly startedAt: number;
  /** The deliveries that the turn names. */
  readonly deliveryIds: readonly string[];
}

interface Ports {
  /** A turn that is being listened to needs no import. */
  readonly isRunning: (turnId: string) => boolean;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly prompts: Pick<PromptTexts, 'currentTeammatePrompts'>;
}

/**
 * Adds what an agent program remembers and a chat lacks: turns that ran while the application did not listen, and the rest of
 * those that were cut off. It adds and completes messages; it never takes one away.
 */
export class HistoryImport {
  readonly #ports: Ports;
  /** How often a program ended while it read a session. */
  readonly #deaths = new Map<string, number>();

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  /** Answers the turns that the chat did not know to have ended; null when the program cannot tell of its past. */
  run(source: HistorySource): Effect.Effect<RememberedTurn[] | null, HistoryImportFailed> {
    const { client, session } = source;
    const deaths = this.#deaths.get(session.id) ?? 0;
    if (client.readHistory === undefined || deaths >= DEADLY) return Effect.succeed(null);
    return Effect.tapError(this.#run(source), () =>
      Effect.sync(() => {
        if (!client.running) this.#deaths.set(session.id, deaths + 1);
      }),
    );
  }

  readonly #run = Effect.fn('HistoryImport.run')({ self: this }, function* (source: HistorySource) {
    const { client, session } = source;
    const { history } = this.#ports.conversations;
    if (client.readHistory === undefined) return [];
    const missing = yield* this.#missingTurns(source);
    if (missing.size === 0) return [];
    const { id: sessionId, threadId, provider, externalSessionId } = session;
    yield* sync(() => history.ensureImport({ sessionId, threadId, provider, externalSessionId }));
    const found = new Map<string, RememberedTurn>();
    const consume = (fragment: HistoryFragment) =>
      sync(() => {
        if (!missing.has(fragment.turnId)) return true;
        found.set(fragment.turnId, rememberedTurn(found.get(fragment.turnId), fragment));
        if (fragment.status === 'inProgress') missing.delete(fragment.turnId);
        else {
          const { turnImported } = history.stageFragment(sessionId, { ...fragment, items: spokenItems(fragment.items) });
          if (fragment.complete) {
            missing.delete(fragment.turnId);
            if (!turnImported) this.#importTurn(source, fragment);
          }
        }
        return missing.size > 0;
      });
    const request = { threadId: externalSessionId, cwd: source.cwd, items: 'full', providerOnly: true } as const;
    yield* rewrap(client.readHistory(request, consume)).pipe(
      Effect.tapError(() => sync(() => history.markImportState(sessionId, 'failed'))),
    );
    yield* sync(() => {
      history.markImportState(sessionId, 'complete');
      this.#ports.conversations.runtime.reload(threadId);
    });
    return [...found.values()];
  });

  /** A look at the turns alone is cheap, however long the past is. */
  readonly #missingTurns = Effect.fnUntraced({ self: this }, function* ({ client, session, cwd, since }: HistorySource) {
    const { history, queries } = this.#ports.conversations;
    const ended = yield* sync(() => queries.readEndedTurnIds(session.threadId));
    const known = yield* sync(() => {
      const imported = new Set<string>();
      for (let after: StagedTurnCursor | undefined; ; ) {
        const { turns, nextCursor } = history.readStagedTurnPage(session.id, { limit: PAGE, ...(after && { after }) });
        for (const turn of turns) if (turn.imported) imported.add(turn.turnId);
        if (nextCursor === null) return imported;
        after = nextCursor;
      }
    });
    const missing = new Set<string>();
    const request = { threadId: session.externalSessionId, cwd, items: 'none', providerOnly: true } as const;
    const look = ({ turnId, startedAt = Number.POSITIVE_INFINITY }: HistoryFragment) =>
      Effect.sync(() => {
        const isAskedFor = since !== undefined && startedAt * 1000 >= since;
        const isMissing = !ended.has(turnId) && (isAskedFor || !known.has(turnId));
        if (isMissing && !this.#ports.isRunning(turnId)) missing.add(turnId);
        return true;
      });
    if (client.readHistory) yield* rewrap(client.readHistory(request, look));
    return missing;
  });

  #importTurn({ agentId, session }: HistorySource, { turnId, startedAt, recordsOnly }: HistoryFragment): void {
    const { history, queries } = this.#ports.conversations;
    const { id: sessionId, threadId, provider, externalSessionId } = session;
    const page = { sessionId, turnId, agentId, threadId, detail: { provider, externalSessionId, turnId } };
    if (recordsOnly) {
      history.importPage({ ...page, messages: [], complete: true, detail: { ...page.detail, recordsOnly: true } });
      return;
    }
    const merge = new TurnMerge(queries.readTurnAssistantMessages(agentId, threadId, turnId));
    // Programs tell when a turn began, in whole seconds. What the chat lacks goes behind what it has of the items before.
    let time = startedAt === undefined ? Date.now() : startedAt * 1000;
    for (let afterIndex = -1; ; ) {
      const items = history.readStagedItems({ sessionId, turnId, afterIndex, limit: PAGE, pendingOnly: true });
      const complete = items.length < PAGE;
      const messages = items.flatMap(({ item, itemIndex }) => {
        const shown = this.#shown(threadId, { agentId, turnId, time: time + 1, index: itemIndex }, item, merge);
        if (shown !== null) time = Math.max(time + 1, Date.parse(shown.at));
        return shown?.missing ?? [];
      });
      const throughItemIndex = items.at(-1)?.itemIndex;
      history.importPage({ ...page, messages, complete, ...(throughItemIndex !== undefined && { throughItemIndex }) });
      if (complete || throughItemIndex === undefined) return;
      afterIndex = throughItemIndex;
    }
  }

  /** Null for what is no message. */
  #shown(threadId: string, place: HistoryPlace, item: ThreadItem, merge: TurnMerge): ShownItem | null {
    const { mailbox, conversations, prompts } = this.#ports;
    const { agentId } = place;
    const sent = isString(item.clientId) ? mailbox.deliveryForProviderMessage(agentId, item.clientId) : null;
    // The mailbox shows its own messages.
    if (sent !== null) return { at: sent.delivery.createdAt, missing: null };
    const message = historyMessage(prompts, place, item);
    if (message === null) return null;
    const merged = message.author === 'assistant' ? merge.merge(message) : null;
    if (merged !== null && merged.missing !== message) return merged;
    const [taken] = conversations.queries.readConversationMessages(agentId, threadId, [message.id]);
    // Some programs number the items of each turn anew.
    const isFree = taken === undefined || taken.turnId === message.turnId;
    return { at: message.createdAt, missing: isFree ? message : { ...message, id: crypto.randomUUID() } };
  }
}

const rememberedTurn = (
  known: RememberedTurn | undefined,
  { turnId, status, startedAt = 0, items, complete }: HistoryFragment,
): RememberedTurn => ({
  turnId,
  startedAt,
  status: status ?? (complete ? 'completed' : 'inProgress'),
  deliveryIds: [
    ...(known?.deliveryIds ?? []),
    ...items.flatMap(({ type, clientId }) => (type === 'userMessage' && isString(clientId) ? clientId : [])),
  ],
});
