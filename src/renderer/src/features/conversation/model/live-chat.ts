import type { AgentChat } from '../conversations.ts';
import { type ChatChanges, ChatLog } from './chat-log.ts';
import { ChatRows } from './chat-rows.ts';
import { NOTHING_UNREAD } from './read-state.ts';
import { createStored, plainRecord, setStored, updateStored } from './stored-record.ts';

/** A chat's messages, and the live record through which components see them. */
export class LiveChat {
  readonly agentId: string;
  readonly log = new ChatLog();
  readonly state: AgentChat;
  /** The components that show the chat; each tells whether the person can read it there. */
  readonly viewers = new Set<() => boolean>();
  /** What is on the screen stays as it is while the chat is read anew. */
  isRestoring = false;
  readonly #rows = new ChatRows(this.log);

  constructor(agentId: string) {
    this.agentId = agentId;
    this.state = createStored<AgentChat>({
      agentId,
      threadId: null,
      messages: [],
      references: {},
      missingReferences: {},
      page: { hasOlder: false },
      windowMode: 'latest',
      durableApprovals: [],
      loaded: false,
      loading: false,
      loadError: null,
      olderLoading: false,
      olderError: null,
      read: NOTHING_UNREAD,
      unreadFrom: null,
    });
  }

  change(changes: Partial<AgentChat>): void {
    updateStored(this.state, { ...plainRecord(this.state), ...changes });
  }

  /** Shows what has changed in the log. */
  show(): ChatChanges {
    const { log } = this;
    const changes = log.takeChanges();
    this.#rows.update(changes);
    setStored(this.state, 'messages', this.#rows.list);
    const { threadId, isLoaded, isWindowed, durableApprovals, history } = log;
    this.change({
      threadId,
      durableApprovals,
      loaded: isLoaded,
      windowMode: isWindowed ? 'around' : 'latest',
      page: { hasOlder: history.hasOlder, olderCount: history.olderCount, oldestAt: history.oldestAt },
      ...(changes.listChanged && this.#references()),
    });
    return changes;
  }

  #references(): Pick<AgentChat, 'references' | 'missingReferences'> {
    const quoted = [...this.log.quoted];
    return {
      references: Object.fromEntries(quoted.flatMap(([id, message]) => (message ? [[id, this.#rows.toRow(message)]] : []))),
      missingReferences: Object.fromEntries(quoted.flatMap(([id, message]) => (message ? [] : [[id, true]]))),
    };
  }
}
