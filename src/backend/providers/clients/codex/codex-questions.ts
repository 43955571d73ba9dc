/** Codex can ask without waiting. It tells that as a message with questions, and reads the answer in the person's next message. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ProgramRequest } from '../contract.ts';

const asList = (options: readonly string[]): string => options.map((option) => `\n- ${option}`).join('');

const questionOf = ({ title, options }: DynamicRecord, index: number): object => {
  const offered = Array.isArray(options) ? options.filter(isString) : [];
  const isChoice =
    offered.length > 0 &&
    offered.length <= INPUT_LIMITS.promptOptions &&
    offered.every((label) => label !== '' && label.length <= INPUT_LIMITS.promptOptionLabel);
  return {
    id: String(index),
    header: '',
    question: `${title}${isChoice ? '' : asList(offered)}`,
    options: isChoice ? offered.map((label) => ({ label, description: '' })) : null,
  };
};

/** Null for whatever is no such message; "told" for its beginning, with which it is complete already. */
export const codexQuestion = (method: string, params: unknown): ProgramRequest | 'told' | null => {
  const { item, threadId, turnId } = isDynamicRecord(params) ? params : {};
  if (!isDynamicRecord(item) || item.type !== 'agentMessage' || item.delivery !== 'async') return null;
  const asked = Array.isArray(item.questions) ? item.questions.filter(isDynamicRecord) : [];
  if (asked.length === 0 || !isString(item.id)) return null;
  if (method !== 'item/completed') return 'told';
  return { id: `question ${item.id}`, method: 'tevu/question', params: { threadId, turnId, questions: asked.map(questionOf) } };
};
