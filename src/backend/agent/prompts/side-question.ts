/** A question about an agent's chat that is answered beside it, without tools and without a trace. */
import type { AgentSummary } from '@tevu/contracts/agents';
import { cutText } from '@tevu/contracts/clip-text';
import { AGENT_SETUP_ITEM_TYPE, conversationItemTypeRole } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { SideQuestion, SideQuestionTurn } from '@tevu/contracts/side-questions';

const MESSAGE_CHARACTERS = INPUT_LIMITS.sideQuestionEarlierText;
const CHAT_CHARACTERS = 60_000;
const EARLIER_CHARACTERS = 24_000;

/** Whether somebody said it, in words that belong to the chat. */
export const isChatMessage = ({ author, itemType, text }: ConversationMessage): boolean =>
  author !== 'system' &&
  text.trim() !== '' &&
  (conversationItemTypeRole(itemType).latest || itemType === 'agent-exchange' || itemType === AGENT_SETUP_ITEM_TYPE);

/** The newest entries that fit, oldest first. */
const newestWithin = <Entry>(entries: readonly Entry[], room: number, sizeOf: (entry: Entry) => number): Entry[] => {
  let used = 0;
  const first = entries.findLastIndex((entry) => {
    used += sizeOf(entry);
    return used > room;
  });
  return entries.slice(first + 1);
};

interface TranscriptEntry {
  readonly from: string;
  readonly text: string;
}
export const chatTranscript = (
  { name }: Pick<AgentSummary, 'name'>,
  messages: readonly ConversationMessage[],
): TranscriptEntry[] => {
  const speaker = ({ author, senderMember }: ConversationMessage): string => {
    if (author === 'user') return senderMember?.name ?? 'User';
    return author === 'agent' ? 'Another agent' : name;
  };
  const entries = messages
    .filter(isChatMessage)
    .map((message) => ({ from: speaker(message), text: cutText(message.text, MESSAGE_CHARACTERS) }));
  return newestWithin(entries, CHAT_CHARACTERS, ({ text }) => text.length);
};

export const earlierTurns = ({ earlier }: Pick<SideQuestion, 'earlier'>): SideQuestionTurn[] => {
  const turns = earlier.map(({ question, answer }) => ({
    question: cutText(question, MESSAGE_CHARACTERS),
    answer: cutText(answer, MESSAGE_CHARACTERS),
  }));
  return newestWithin(turns, EARLIER_CHARACTERS, ({ question, answer }) => question.length + answer.length);
};

/** On one line, and without a mark that could end the part of the prompt in which it stands. */
const promptJson = (value: unknown): string => JSON.stringify(value).replaceAll('<', '\\u003c');
const part = (name: string, value: unknown): string[] => [`<${name}>`, promptJson(value), `</${name}>`];

const TASK =
  'You are the agent in the profile below. The user asks you a side question about the chat. The question and your answer stay out of the chat, and you can use no tools. Answer from the chat and from what you know. Give the shortest complete answer, in plain text or Markdown.';

export const sideQuestionPrompt = (
  agent: Pick<AgentSummary, 'name' | 'title' | 'description'>,
  messages: readonly ConversationMessage[],
  asked: SideQuestion,
): string => {
  const earlier = earlierTurns(asked);
  const profile = {
    name: agent.name,
    title: agent.title.trim() || 'General assistant',
    description: agent.description.trim() || 'No additional description configured.',
  };
  return [
    TASK,
    ...part('agent_profile', profile),
    ...part('chat', chatTranscript(agent, messages)),
    ...(earlier.length === 0 ? [] : part('earlier_side_questions', earlier)),
    ...part('side_question', asked.question),
  ].join('\n');
};
