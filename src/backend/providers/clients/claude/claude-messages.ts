/** Reads what the SDK of Claude tells. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AgentContextCategories } from '@tevu/contracts/runtime-snapshot';
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../contract.ts';
import type { ToolCall } from './claude-subagents.ts';

const blocksOf = (message: unknown): DynamicRecord[] =>
  isDynamicRecord(message) && Array.isArray(message.content) ? message.content.filter(isDynamicRecord) : [];

/** The words of a message, without what a turn brought along for the model alone. */
export const messageText = (message: unknown, isContext: (text: string) => boolean = () => false): string => {
  if (!isDynamicRecord(message)) return '';
  if (isString(message.content)) return message.content;
  const texts = blocksOf(message).flatMap(({ type, text }) => (type === 'text' && isString(text) ? [text] : []));
  return texts.filter((text) => message.role !== 'user' || !isContext(text)).join('\n');
};

export const messageToolCalls = (message: unknown): ToolCall[] =>
  blocksOf(message).flatMap(({ type, id, name, input }) =>
    type === 'tool_use' && isString(id) && id !== '' && isString(name) && name !== '' ? [{ id, name, input }] : [],
  );

export interface ToolCallResult {
  readonly id: string;
  readonly text: string;
  readonly isError: boolean;
}
export const messageToolResults = (message: unknown): ToolCallResult[] =>
  blocksOf(message).flatMap(({ type, tool_use_id: id, content, is_error: isError }) => {
    if (type !== 'tool_result' || !isString(id) || id === '') return [];
    const parts = Array.isArray(content) ? content.filter(isDynamicRecord) : [];
    const text = isString(content) ? content : parts.flatMap((part) => (isString(part.text) ? [part.text] : [])).join('\n');
    return [{ id, text, isError: isError === true }];
  });

const TARGET_KEYS = ['file_path', 'notebook_path', 'pattern', 'url', 'query', 'path'];
/** What a built-in tool works on. */
export const claudeToolTarget = (name: string, input: unknown): { readonly target?: string } => {
  if (name === 'Bash' || !isDynamicRecord(input)) return {};
  const target = TARGET_KEYS.map((key) => input[key]).find((value) => isString(value) && value.trim() !== '');
  return isString(target) ? { target: target.slice(0, INPUT_LIMITS.messageText) } : {};
};

const FILE_TOOLS = ['Read', 'Write', 'Edit', 'MultiEdit'];
export const claudeToolPaths = (name: string, input: unknown): readonly string[] | undefined =>
  FILE_TOOLS.includes(name) && isDynamicRecord(input) && isString(input.file_path) ? [input.file_path] : undefined;

/** Of a message to other agents, the step only says who gets it. */
const recipients = (message: unknown): object | null =>
  isDynamicRecord(message) && Array.isArray(message.recipientAgentIds) ? { recipientAgentIds: message.recipientAgentIds } : null;
const sentTo = (name: string, input: DynamicRecord): object => {
  if (name === 'mcp__tevu__send_message') {
    const shown = recipients(input);
    return shown ? { arguments: shown, stepInput: shown } : {};
  }
  if (name !== 'mcp__tevu__tool_call' || input.name !== 'tevu.send_message') return {};
  const shown = recipients(input.arguments);
  return shown ? { arguments: { name: input.name, arguments: shown } } : {};
};

export const claudeToolItem = ({ id, name, input }: ToolCall, result?: ToolCallResult): ThreadItem => {
  const given = isDynamicRecord(input) ? input : {};
  return {
    type: 'toolCall',
    id,
    name,
    status: result ? (result.isError ? 'failed' : 'completed') : 'in_progress',
    ...(name === 'Skill' && isString(given.skill) && { skill: given.skill.slice(0, INPUT_LIMITS.identifier) }),
    ...(input !== undefined && { stepInput: input }),
    ...(result && { stepOutput: result.text }),
    ...claudeToolTarget(name, input),
    ...(name === 'Bash' && isString(given.command) && { command: given.command.slice(0, INPUT_LIMITS.messageText) }),
    ...sentTo(name, given),
  };
};

// Models.

/** "Claude Opus 4.1" for "claude-opus-4-1"; null for an id of another form. */
export const claudeModelName = (id: string): string | null => {
  const [, base = '', variant] = /^([a-z0-9-]+)(?:\[([a-z0-9]+)\])?$/.exec(id.trim().toLowerCase()) ?? [];
  const [brand, family = '', ...rest] = base.split('-');
  const version = rest.filter((part) => !/^\d{8}$/.test(part));
  if (brand !== 'claude' || !/^[a-z]+$/.test(family) || version.length === 0) return null;
  if (!version.every((part) => /^\d+$/.test(part))) return null;
  const name = `Claude ${family[0]?.toUpperCase()}${family.slice(1)} ${version.join('.')}`;
  return variant === undefined ? name : `${name} (${variant.toUpperCase()} context)`;
};

const versionOf = (name: string): number[] | null => /\d+(?:\.\d+)*/.exec(name)?.[0].split('.').map(Number) ?? null;
/** The newest first, and those without a version last. */
export const compareModelVersions = (one: { readonly name: string }, other: { readonly name: string }): number => {
  const [first, second] = [versionOf(one.name), versionOf(other.name)];
  if (first === null || second === null) return Number(first === null) - Number(second === null);
  const length = Math.max(first.length, second.length);
  const place = Array.from({ length }, (_, index) => index).find((index) => (first[index] ?? 0) !== (second[index] ?? 0));
  return place === undefined ? 0 : (second[place] ?? 0) - (first[place] ?? 0);
};

// Context.

type Category = AgentContextCategories[number]['category'];
const CATEGORY_BY_NAME: Readonly<Record<string, Category>> = {
  'system prompt': 'system',
  'system tools': 'tools',
  'mcp tools': 'mcp',
  'mcp instructions': 'mcp',
  'custom agents': 'agents',
  'memory files': 'memory',
  skills: 'skills',
  messages: 'messages',
};

/** Undefined for an answer that cannot be split up. */
export const claudeContextCategories = (answer: unknown): AgentContextCategories | undefined => {
  if (!isDynamicRecord(answer) || !isNumber(answer.totalTokens) || !Array.isArray(answer.categories)) return undefined;
  const sums = new Map<Category, number>();
  for (const row of answer.categories.filter(isDynamicRecord)) {
    const category = isString(row.name) ? CATEGORY_BY_NAME[row.name.toLowerCase()] : undefined;
    if (category && row.isDeferred !== true && isNumber(row.tokens)) sums.set(category, (sums.get(category) ?? 0) + row.tokens);
  }
  const excess = [...sums.values()].reduce((sum, tokens) => sum + tokens, 0) - answer.totalTokens;
  const messages = (sums.get('messages') ?? 0) - Math.max(0, excess);
  if (messages < 0) return undefined;
  if (sums.has('messages')) sums.set('messages', messages);
  if (excess < 0) sums.set('other', -excess);
  return [...sums].flatMap(([category, tokens]) => (tokens > 0 ? [{ category, tokens: Math.round(tokens) }] : []));
};
