/** Tells the turns of a stored session, the newest first, in the words with which they were told while they ran. */
import { mkdirSync, rmSync } from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { HistoryFragment, HistoryRequest, ThreadItem } from '../contract.ts';
import { TurnItems } from '../turn-items.ts';
import { indexedTurns, openHistoryIndex, turnRecords, updateHistoryIndex } from './claude-history-index.ts';
import { claudeToolItem, messageText, messageToolResults } from './claude-messages.ts';
import type { ToolCall } from './claude-subagents.ts';
import { findTranscript, readTranscriptRecord, type TranscriptRecord } from './claude-transcript.ts';

export interface ClaudeHistoryOptions {
  readonly environment: () => NodeJS.ProcessEnv;
  /** Where the indexes lie. */
  readonly folder: () => string;
  /** Whether a text went along with a turn for the model alone. */
  readonly isContext: (text: string) => boolean;
}
type Consumer = (fragment: HistoryFragment) => Promise<boolean>;

const blocksOf = ({ message }: TranscriptRecord): readonly DynamicRecord[] => {
  const content = isDynamicRecord(message) ? message.content : undefined;
  if (isString(content)) return [{ type: 'text', text: content }];
  return Array.isArray(content) ? content.filter(isDynamicRecord) : [];
};

const turnItems = (
  threadId: string,
  turnId: string,
  [opening, ...records]: readonly TranscriptRecord[],
  isContext: (text: string) => boolean,
): ThreadItem[] => {
  const text = messageText(opening?.message, isContext);
  const items: ThreadItem[] = [{ type: 'userMessage', id: turnId, clientId: turnId, content: [{ type: 'text', text }] }];
  const turn = new TurnItems({ threadId, turnId }, (notification) => {
    if (notification.method === 'item/completed') items.push(notification.params.item);
  });
  const calls = new Map<string, ToolCall>();
  for (const record of records) {
    for (const result of messageToolResults(record.message)) {
      const call = calls.get(result.id);
      if (call) turn.toolEnded(claudeToolItem(call, result));
    }
    // Such a message says that the service failed.
    if (record.type !== 'assistant' || record.isApiErrorMessage === true) continue;
    for (const { id, input, name, text: said, thinking, type } of blocksOf(record)) {
      if (type === 'text' && isString(said)) turn.say(said);
      else if (type === 'thinking' && isString(thinking)) turn.think(thinking);
      else if (type === 'tool_use' && isString(id) && isString(name)) {
        calls.set(id, { id, name, input });
        turn.toolStarted(claudeToolItem({ id, name, input }));
      }
    }
  }
  turn.finish('completed');
  return items;
};

export class ClaudeHistory {
  readonly #options: ClaudeHistoryOptions;
  /** The latest read of each session: two at once would both write its index. */
  readonly #reads = new Map<string, Promise<void>>();

  constructor(options: ClaudeHistoryOptions) {
    this.#options = options;
  }

  read(request: HistoryRequest, consume: Consumer, signal: AbortSignal): Promise<void> {
    const { threadId } = request;
    const earlier = this.#reads.get(threadId) ?? Promise.resolve();
    const read = earlier.catch(() => {}).then(() => this.#read(request, consume, signal));
    this.#reads.set(threadId, read);
    const forget = () => {
      if (this.#reads.get(threadId) === read) this.#reads.delete(threadId);
    };
    read.then(forget, forget);
    return read;
  }

  /** For a session that nobody reads any more. */
  forget(sessionId: string): void {
    rmSync(this.#indexOf(sessionId), { force: true });
  }

  #indexOf = (sessionId: string): string => join(this.#options.folder(), `${sessionId.replace(/[^\w-]/g, '_')}.db`);

  async #read({ cwd, items, threadId }: HistoryRequest, consume: Consumer, signal: AbortSignal): Promise<void> {
    const { environment, folder, isContext } = this.#options;
    signal.throwIfAborted();
    const path = await findTranscript({ sessionId: threadId, cwd, environment: environment(), isAnywhere: true });
    if (path === null) return;
    mkdirSync(folder(), { recursive: true, mode: 0o700 });
    const index = openHistoryIndex(this.#indexOf(threadId));
    const file = await open(path).catch((failure) => {
      index.close();
      throw failure;
    });
    try {
      await updateHistoryIndex(index, path, isContext, signal);
      for (const turn of indexedTurns(index)) {
        signal.throwIfAborted();
        const records: TranscriptRecord[] = [];
        for (const place of items === 'full' ? turnRecords(index, turn) : [])
          records.push(await readTranscriptRecord(file, place));
        const startedAt = turn.timestamp === null ? Number.NaN : Math.floor(Date.parse(turn.timestamp) / 1000);
        const isWanted = await consume({
          turnId: turn.id,
          status: 'completed',
          ...(!Number.isNaN(startedAt) && { startedAt }),
          items: items === 'full' ? turnItems(threadId, turn.id, records, isContext) : [],
          complete: true,
        });
        if (!isWanted) return;
      }
    } finally {
      index.close();
      await file.close();
    }
  }
}
