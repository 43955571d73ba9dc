import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { AgentMessage } from './agent-message.ts';
import type { ChatChanges, ChatLog } from './chat-log.ts';
import {
  isThought,
  isTranscriptMessage,
  thinkingRowId,
  toAgentMessage,
  toAgentMessages,
  toThinkingRow,
} from './message-projection.ts';
import { createStored, plainRecord, updateStored } from './stored-record.ts';

/** Where a message is drawn; null for one that is no part of the chat yet. */
const rowOf = (message: ConversationMessage): string | null => {
  if (!isTranscriptMessage(message)) return null;
  return isThought(message) ? thinkingRowId(message) : message.id;
};

/**
 * The live rows of a chat. Growing text changes its own row and nothing else; anything that may move, join or hide rows makes the
 * list a new one.
 */
export class ChatRows {
  list: readonly AgentMessage[] = [];
  readonly #log: ChatLog;
  readonly #rows = new Map<string, AgentMessage>();
  /** By message, as the list was last made. */
  #places = new Map<string, string | null>();
  /** What was made of a message that has not changed since. */
  readonly #converted = new WeakMap<ConversationMessage, AgentMessage>();
  readonly #shown = new WeakMap<AgentMessage, AgentMessage>();

  constructor(log: ChatLog) {
    this.#log = log;
  }

  row(id: string): AgentMessage | undefined {
    return this.#rows.get(id);
  }

  update({ listChanged, touched }: ChatChanges): void {
    const moves = listChanged || [...touched].some((id) => this.#hasMoved(id));
    const hasChanged = moves ? this.#makeList() : [...touched].map((id) => this.#refresh(id)).includes(true);
    if (hasChanged) this.list = [...this.list];
  }

  readonly toRow = (message: ConversationMessage): AgentMessage => {
    const row = this.#converted.get(message) ?? toAgentMessage(message);
    this.#converted.set(message, row);
    return row;
  };

  #hasMoved(id: string): boolean {
    const message = this.#log.message(id);
    return message !== undefined && this.#places.has(id) && this.#places.get(id) !== rowOf(message);
  }

  #makeList(): boolean {
    const messages = this.#log.messages;
    this.#places = new Map(messages.map((message) => [message.id, rowOf(message)]));
    const before = this.list;
    let hasChanged = false;
    this.list = toAgentMessages(messages, this.toRow).map((content) => {
      const known = this.#rows.get(content.id);
      if (known) {
        hasChanged = this.#show(known, content) || hasChanged;
        return known;
      }
      const row = createStored<AgentMessage>(content);
      this.#rows.set(content.id, row);
      this.#shown.set(row, content);
      return row;
    });
    const isSameList = before.length === this.list.length && before.every((row, index) => row === this.list[index]);
    if (isSameList) return hasChanged;
    const isListed = new Set(this.list);
    for (const [id, row] of this.#rows) if (!isListed.has(row)) this.#rows.delete(id);
    return true;
  }

  #refresh(messageId: string): boolean {
    const row = this.#rows.get(this.#places.get(messageId) ?? '');
    const message = this.#log.message(messageId);
    if (!row || !message) return false;
    if (!isThought(message)) return this.#show(row, this.toRow(message));
    const [first, ...others] = (plainRecord(row).itemIds ?? []).flatMap((id) => this.#log.message(id) ?? []);
    return first !== undefined && this.#show(row, toThinkingRow([first, ...others]));
  }

  /** Answers whether more than growing text has changed. */
  #show(row: AgentMessage, content: AgentMessage): boolean {
    if (this.#shown.get(row) === content) return false;
    this.#shown.set(row, content);
    const { streaming } = plainRecord(row);
    const changed = updateStored(row, content);
    return changed.some((field) => !streaming || (field !== 'body' && field !== 'items'));
  }
}
