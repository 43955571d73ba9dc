/** What a reader calls a new message, and how many came while he read further up. */
import type { AgentMessage } from '../../model/agent-message.ts';

/** An agent ends a turn without words when there is nothing to tell. Such an answer has a place in the chat, but nothing to draw. */
export const silentAgentAnswer = (row: AgentMessage): boolean =>
  row.author === 'agent' &&
  row.kind === 'text' &&
  row.body.trim() === '' &&
  !(row.streaming || row.status || row.actionMarker || row.questionPrompt || row.imageGeneration) &&
  !row.attachments?.length &&
  !row.reactions?.length;

export const countableTimelineMessage = (row: AgentMessage): boolean => {
  if (row.author === 'you' || row.itemType === 'routine_quiet_answer') return false;
  if (row.kind === 'action-marker') return row.exchange !== undefined;
  return row.kind === 'text' && !silentAgentAnswer(row);
};

export interface NewMessageTally {
  readonly count: number;
  /** Up to this row, arrivals are counted. Every row can be it, also one that never counts. */
  readonly anchorId: string | null;
}
export const NOTHING_NEW: NewMessageTally = { count: 0, anchorId: null };

export interface TallyRow {
  readonly id: string;
  readonly countable: boolean;
}

export const tallyNewMessages = (
  { count, anchorId }: NewMessageTally,
  rows: readonly TallyRow[],
  isFollowing: boolean,
): NewMessageTally => {
  const newest = rows.at(-1)?.id ?? null;
  if (isFollowing || newest === null) return { count: 0, anchorId: newest };
  const anchor = rows.findLastIndex(({ id }) => id === anchorId);
  if (anchor === -1) return { count, anchorId: newest };
  return { count: count + rows.slice(anchor + 1).filter(({ countable }) => countable).length, anchorId: newest };
};
