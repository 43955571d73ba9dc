/** What an MCP server asks the person through the agent's program: leave for something, or the fields of a form. */

import { clipText, cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AgentPromptQuestion, PromptAnswers } from '@tevu/contracts/prompts';
import { type DynamicRecord, isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { withoutKnownSecrets } from '../../core/logging/without-secrets.ts';
import { elicitationOptions, elicitationValue, isSecretField } from '../../providers/clients/elicitation-fields.ts';
import type { PromptForm } from './question-forms.ts';
import { answersInOwnWords, promptResolution, validPromptQuestions } from './questions.ts';

type ElicitationResult =
  | { readonly action: 'accept'; readonly content: DynamicRecord; readonly _meta: { readonly persist: 'always' } | null }
  | { readonly action: 'decline' | 'cancel'; readonly content: null; readonly _meta: null };

export const ELICITATION_DECLINED: ElicitationResult = { action: 'decline', content: null, _meta: null };
const CANCELLED: ElicitationResult = { action: 'cancel', content: null, _meta: null };
export const ELICITATION_ACCEPTED: ElicitationResult = { action: 'accept', content: {}, _meta: null };

const DECISION_ID = 'decision';
const ALLOW_ONCE = 'Allow';
const ALLOW_ALWAYS = 'Always allow';
const DECLINE = 'Don’t allow';
/** For a consent that the agent's approval level gives. */
export const MCP_TOOL_CONSENT_ALLOW_ONCE: PromptAnswers = { [DECISION_ID]: [ALLOW_ONCE] };

const FORM_MODES: readonly unknown[] = ['form', 'openai/form', 'openaiForm'];
/** Null unless the server asks for a form. */
const fieldsOf = (params: DynamicRecord): DynamicRecord | null => {
  const { mode = 'form', requestedSchema } = params;
  const properties = isDynamicRecord(requestedSchema) ? requestedSchema.properties : null;
  return FORM_MODES.includes(mode) && isDynamicRecord(properties) ? properties : null;
};
const metaOf = ({ _meta }: DynamicRecord): DynamicRecord => (isDynamicRecord(_meta) ? _meta : {});
const offersAlways = (params: DynamicRecord): boolean => {
  const { persist } = metaOf(params);
  return persist === 'always' || (Array.isArray(persist) && persist.includes('always'));
};

/** Whether the program asks for leave to call one tool of a server. */
export const mcpToolCallConsent = (params: unknown): boolean => {
  const fields = isDynamicRecord(params) ? fieldsOf(params) : null;
  if (fields === null || Object.keys(fields).length > 0) return false;
  return metaOf(params as DynamicRecord).codex_approval_kind === 'mcp_tool_call';
};

const textOf = (...candidates: unknown[]): string => candidates.find((text) => isString(text) && text.trim() !== '') as string;

/** What the tool would be called with, so that nobody allows a message unseen. */
const consentDetails = (params: DynamicRecord): string => {
  const { tool_params_display: details } = metaOf(params);
  const lines = (Array.isArray(details) ? details.filter(isDynamicRecord) : []).map(
    ({ name, display_name: shown = name, value }) => `${shown}: ${isString(value) ? value : JSON.stringify(value)}`,
  );
  return lines.map((line) => `\n${line}`).join('');
};

const consentQuestion = (params: DynamicRecord, message: string): AgentPromptQuestion => {
  const subject = params.serverName === 'computer_use' ? 'Computer Use' : textOf(params.serverName, 'this plugin');
  return {
    id: DECISION_ID,
    header: cutText(subject, INPUT_LIMITS.promptHeader),
    question: clipText(message + consentDetails(params), INPUT_LIMITS.promptQuestion),
    isSecret: false,
    options: [
      { label: ALLOW_ONCE, description: `Allow this ${subject} request.` },
      ...(offersAlways(params)
        ? [{ label: ALLOW_ALWAYS, description: `Remember this access for future ${subject} requests.` }]
        : []),
      { label: DECLINE, description: 'Keep access blocked.' },
    ],
  };
};

const fieldQuestion = (id: string, field: DynamicRecord, params: DynamicRecord): AgentPromptQuestion => {
  const needsMore = `${textOf(params.serverName, 'This plugin')} needs more information.`;
  const message = isString(params.message) ? params.message.trim() : '';
  return {
    id,
    header: cutText(textOf(field.title, id), INPUT_LIMITS.promptHeader),
    question: cutText(textOf(field.description, message, needsMore), INPUT_LIMITS.promptQuestion),
    isSecret: isSecretField(id, field),
    options: elicitationOptions(field),
    ...(field.type === 'array' && { multiSelect: true }),
  };
};

const consentResult = (params: DynamicRecord, answers: PromptAnswers): ElicitationResult => {
  const [decision] = ownValue(answers, DECISION_ID) ?? [];
  if (decision === ALLOW_ONCE) return ELICITATION_ACCEPTED;
  if (decision === ALLOW_ALWAYS && offersAlways(params)) return { ...ELICITATION_ACCEPTED, _meta: { persist: 'always' } };
  return decision === DECLINE ? ELICITATION_DECLINED : CANCELLED;
};

const formResult = (params: DynamicRecord, fields: DynamicRecord, answers: PromptAnswers): ElicitationResult => {
  const content = Object.fromEntries(
    Object.entries(answers).flatMap(([id, given]) => {
      const field = ownValue(fields, id);
      return given.length > 0 && isDynamicRecord(field) ? [[id, elicitationValue(field, given)]] : [];
    }),
  );
  const { required } = isDynamicRecord(params.requestedSchema) ? params.requestedSchema : {};
  const isComplete = !Array.isArray(required) || required.every((id) => isString(id) && Object.hasOwn(content, id));
  return isComplete && Object.keys(content).length > 0 ? { action: 'accept', content, _meta: null } : ELICITATION_DECLINED;
};

/** Null for a request that can't be shown as questions, such as one that sends the person to a page. */
export const elicitationForm = (params: unknown): PromptForm | null => {
  const fields = isDynamicRecord(params) ? fieldsOf(params) : null;
  if (!isDynamicRecord(params) || fields === null) return null;
  const isConsent = Object.keys(fields).length === 0;
  const message = isString(params.message) ? params.message.trim() : '';
  const records = Object.entries(fields).filter((entry): entry is [string, DynamicRecord] => isDynamicRecord(entry[1]));
  const consent = message === '' ? [] : [consentQuestion(params, message)];
  const asked = isConsent ? consent : records.map(([id, field]) => fieldQuestion(id, field, params));
  const questions = withoutKnownSecrets(asked);
  if (!validPromptQuestions(questions)) return null;
  return {
    questions,
    mayAutoPick: false,
    answer: (answers) => {
      const own = answersInOwnWords(asked, questions, answers);
      return {
        reply: isConsent ? consentResult(params, own) : formResult(params, fields, own),
        resolution: promptResolution(questions, answers),
      };
    },
    expire: () => ({ reply: CANCELLED, resolution: { status: 'expired' } }),
  };
};
