/** What an agent's helpers do inside a turn. The records change in place until a list of them is handed on. */
import {
  AGENT_TYPE_LIMIT,
  type ConversationSubagent,
  type ConversationSubagentStep,
  ERROR_LIMIT,
  PROMPT_LIMIT,
  STEP_TEXT_LIMIT,
  SUBAGENT_STEPS,
  TITLE_LIMIT,
} from '@tevu/contracts/turn-records';
import { maskedStart } from '../../core/logging/masked-text.ts';

const masked = (text: string | null, limit: number): string | null => text && maskedStart(text, limit);

export const newSubagent = ({
  title,
  agentType,
  prompt,
  ...facts
}: Pick<ConversationSubagent, 'id' | 'title' | 'agentType' | 'prompt' | 'startedAt' | 'background'>): ConversationSubagent => ({
  ...facts,
  title: maskedStart(title, TITLE_LIMIT),
  agentType: masked(agentType, AGENT_TYPE_LIMIT),
  prompt: masked(prompt, PROMPT_LIMIT),
  status: 'running',
  endedAt: null,
  steps: [],
  error: null,
});

/** False for a blank step, which is left out. */
export const pushSubagentStep = ({ steps }: ConversationSubagent, { text, ...step }: ConversationSubagentStep): boolean => {
  const shown = { ...step, text: maskedStart(text.trim(), STEP_TEXT_LIMIT) };
  if (shown.text === '') return false;
  const place = steps.findIndex(({ id }) => id === shown.id);
  if (place >= 0) steps[place] = shown;
  else steps.push(shown);
  if (steps.length > SUBAGENT_STEPS) steps.splice(0, steps.length - SUBAGENT_STEPS);
  return true;
};

export const reportSubagent = (subagent: ConversationSubagent, report: string): boolean =>
  pushSubagentStep(subagent, { id: 'report', kind: 'text', text: report });

/** Each ends once; false for one that has ended before. */
export const endSubagent = (
  subagent: ConversationSubagent,
  status: Exclude<ConversationSubagent['status'], 'running'>,
  time: string,
  error: string | null = null,
): boolean => {
  if (subagent.status !== 'running') return false;
  Object.assign(subagent, { status, endedAt: time, error: masked(error, ERROR_LIMIT) });
  return true;
};
