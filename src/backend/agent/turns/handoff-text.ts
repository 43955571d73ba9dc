/** What a new session of an agent program reads first, so that it goes on where the last one ended. */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationQueries } from '../../conversations/conversation-queries.ts';
import { sortConversationMessages } from '../../conversations/display-order.ts';
import type { AgentNames, PromptTexts } from './collaborators.ts';

const START =
  'Continue this Tevu conversation. You worked on it before, in a session that has ended. What follows is its record: do not repeat completed work, and do not answer it.';
const END = 'This is the end of the record.';
const RECENT = '--- recent messages ---';
const STEPS = '[steps of this answer]';

const PAGE = 20;
const TOTAL_CHARACTERS = 28_000;
const MESSAGE_CHARACTERS = 7000;
const STEPS_CHARACTERS = 1500;
const OMITTED = '\n[... omitted; use history_read with this messageId ...]\n';

/** Keeps both ends: a long request often says at its end what is wanted. */
export const historyExcerpt = (text: string, limit: number): string => {
  if (text.length <= limit) return text;
  const room = limit - OMITTED.length;
  let head = room <= 0 ? Math.max(0, limit) : Math.ceil(room / 2);
  if (isHalf(text, head)) head -= 1;
  if (room <= 0) return text.slice(0, head);
  let tail = text.length - Math.floor(room / 2);
  if (isHalf(text, tail)) tail += 1;
  return text.slice(0, head) + OMITTED + text.slice(tail);
};
/** Whether a cut here would part the two halves of one character. */
const isHalf = (text: string, place: number): boolean => /^[\uDC00-\uDFFF]/.test(text.charAt(place)) && place > 0;

interface Source {
  readonly queries: ConversationQueries;
  readonly prompts: PromptTexts;
  readonly names: AgentNames;
}

/** The newest messages since the context was last cleared. What still waits to be read is none of them. */
const recentHistory = ({ queries }: Source, agentId: string, threadId: string): ConversationMessage[] => {
  const recent: ConversationMessage[] = [];
  let size = 0;
  let before: string | undefined;
  for (;;) {
    const { messages: page } = queries.readAgentHistory(agentId, threadId, { limit: PAGE, ...(before && { before }) });
    for (const { message } of page) {
      if (message.itemType === 'context-reset') return recent;
      before = message.id;
      if (!isRecord(message)) continue;
      recent.push(message);
      size += Math.min(message.text.length, MESSAGE_CHARACTERS);
      if (size >= TOTAL_CHARACTERS) return recent;
    }
    if (page.length < PAGE) return recent;
  }
};

const NOT_SAID: readonly (string | undefined)[] = ['plan', 'subagents', 'memory-changes', 'commentary'];
const isRecord = ({ author, delivery, itemType, text }: ConversationMessage): boolean =>
  author !== 'system' &&
  !NOT_SAID.includes(itemType) &&
  text.trim() !== '' &&
  delivery?.status !== 'queued' &&
  delivery?.status !== 'starting' &&
  delivery?.status !== 'cancelled';

const stepsOf = ({ trace }: ConversationMessage): string => {
  const lines = (trace?.steps ?? []).flatMap(({ kind, command, toolName, target, exitCode, failed }) => {
    if (kind !== 'tool') return [];
    const outcome = exitCode !== undefined ? ` (exit ${exitCode})` : failed ? ' (failed)' : '';
    return [`${command ? `$ ${command}` : [toolName, target].filter(Boolean).join(' ')}${outcome}`];
  });
  return lines.length === 0 ? '' : `\n${STEPS}\n${historyExcerpt(lines.join('\n'), STEPS_CHARACTERS)}`;
};

/** Null when there is nothing to go on with. */
export const handoffText = (source: Source, agentId: string, threadId: string): string | null => {
  const messages = sortConversationMessages(recentHistory(source, agentId, threadId));
  if (messages.length === 0) return null;
  const texts = messages.map(
    (message) =>
      historyExcerpt(source.prompts.renderHandoffMessage(message, source.names), MESSAGE_CHARACTERS) + stepsOf(message),
  );
  return [START, RECENT, ...texts, END].join('\n\n');
};
