/** How a message of one agent reaches another, and how it is found again in what the agent's program remembers. */
import type { AgentNames, InputItem, TeammatePrompt } from '../turns/collaborators.ts';
import { onOneLine } from './quoted-data.ts';

const HEADER = 'Message from a teammate, another agent in Tevu';
const TEAMMATE_PROMPT = new RegExp(`${HEADER} \\(agent (\\S+), message (\\S+?)(?:, answers message (\\S+))?\\)\\.`, 'g');
const SEPARATOR = '----- teammate message -----';
const ATTACHED_FILES = '\n\nFiles that came with it:\n';

const ANSWER_LINE = 'Your answer of this turn goes back to the teammate by itself: do not send it once more.';
const NO_ANSWER_LINE = 'The teammate expects no answer.';

export const teammatePrompt = (
  { senderAgentId, messageId, replyToMessageId, expectsReply, text }: TeammatePrompt,
  senderName: string,
  attachedFiles: readonly string[],
): string => {
  const answers = replyToMessageId === null ? '' : `, answers message ${replyToMessageId}`;
  const header = `${HEADER} (agent ${senderAgentId}, message ${messageId}${answers}).`;
  const preamble = [`The teammate’s name: ${onOneLine(senderName)}`, expectsReply ? ANSWER_LINE : NO_ANSWER_LINE];
  const files = attachedFiles.length === 0 ? '' : ATTACHED_FILES + attachedFiles.map((path) => `- ${onOneLine(path)}`).join('\n');
  return [header, ...preamble, SEPARATOR, text].join('\n') + files;
};

const combinedHeader = (count: number): string => `This turn starts with ${count} messages. Read all of them before you answer.`;
const COMBINED_HEADER = /^This turn starts with (\d{1,6}) messages\. Read all of them before you answer\.\n\n/;
const NO_ANSWER_FROM = 'No answer came from: ';
const NO_ANSWER_REASON = '. Their turns on your request ended without one, so do not wait for them.';
const UNANSWERED_TAIL = new RegExp(`(?:^|\\n\\n)${NO_ANSWER_FROM}[^\\n]*${NO_ANSWER_REASON.replaceAll('.', '\\.')}$`);

/** What one turn reads of all the messages that start it: one text, then everything that is none. */
export const combinedPromptInput = (
  inputs: readonly InputItem[][],
  unanswered: readonly string[],
  agentNames: AgentNames,
): InputItem[] => {
  const [only] = inputs;
  if (only !== undefined && inputs.length === 1 && unanswered.length === 0) return only;
  const items = inputs.flat();
  const missing = unanswered.map((agentId) => onOneLine(agentNames.get(agentId) ?? agentId)).join(', ');
  const parts = [
    inputs.length > 1 ? combinedHeader(inputs.length) : '',
    ...items.flatMap((item) => (item.type === 'text' ? item.text : [])),
    missing === '' ? '' : NO_ANSWER_FROM + missing + NO_ANSWER_REASON,
  ];
  return [
    { type: 'text', text: parts.filter((part) => part !== '').join('\n\n') },
    ...items.filter(({ type }) => type !== 'text'),
  ];
};

const readPrompt = (
  [header, senderAgentId, messageId, replyToMessageId]: RegExpExecArray,
  segment: string,
): TeammatePrompt | null => {
  const body = segment.slice(header.length);
  const separator = body.indexOf(`\n${SEPARATOR}\n`);
  if (separator < 0 || senderAgentId === undefined || messageId === undefined) return null;
  const message = body.slice(separator + SEPARATOR.length + 2);
  const files = message.lastIndexOf(ATTACHED_FILES);
  return {
    senderAgentId,
    messageId,
    replyToMessageId: replyToMessageId ?? null,
    expectsReply: !body.slice(0, separator).split('\n').includes(NO_ANSWER_LINE),
    text: (files < 0 ? message : message.slice(0, files)).trimEnd(),
  };
};

/** The messages of teammates that a prompt is made of; null for any other text. */
export const currentTeammatePrompts = (prompt: string): TeammatePrompt[] | null => {
  const combined = COMBINED_HEADER.exec(prompt);
  const count = combined === null ? 1 : Number(combined[1]);
  const text = prompt.slice(combined?.[0].length ?? 0).replace(UNANSWERED_TAIL, '');
  const starts = [...text.matchAll(TEAMMATE_PROMPT)].filter(
    ({ index }) => index === 0 || (count > 1 && text.slice(index - 2, index) === '\n\n'),
  );
  if (starts[0]?.index !== 0 || (count > 1 && starts.length !== count)) return null;
  const prompts = starts.slice(0, count).map((start, position) => {
    const end = count > 1 ? starts[position + 1]?.index : undefined;
    return readPrompt(start, text.slice(start.index, end));
  });
  return prompts.every((one) => one !== null) ? prompts : null;
};
