/** What the items of a turn say about its tools. */
import { cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { type DynamicRecord, isDynamicRecord, isOneOf, isString } from '@tevu/contracts/runtime-values';
import { READY_TOOL_NAMES, type ReadyToolName, STEP_TEXT_LIMIT } from '@tevu/contracts/turn-records';
import { sourceText } from '@tevu/i18n/source-text';
import { maskedLine, maskedStart } from '../../core/logging/masked-text.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import type { ToolStepInfo, ToolSteps } from '../turns/collaborators.ts';
import { readCommand } from './command-text.ts';
import { mcpToolName, ownTool, toolArguments } from './own-tools.ts';
import { isToolItem, toolAction, toolFailed } from './tool-kinds.ts';

const TOOL_NAME_LIMIT = 64;
const QUERY_LIMIT = 60;

const fileName = (path: string): string => path.split(/[/\\]/).at(-1) ?? path;
const hostOf = (address: string): string | null => (URL.canParse(address) ? new URL(address).host || null : null);

const READY_TOOL_DETAILS: Readonly<Record<ReadyToolName, (given: DynamicRecord) => string | null>> = {
  read_page: ({ url }) => (isString(url) ? hostOf(url) : null),
  csv_table: ({ path }) => (isString(path) ? fileName(path) : null),
  search_files: ({ query }) => (isString(query) ? `“${cutText(query, QUERY_LIMIT)}”` : null),
  image_convert: ({ path, format, maxEdge }) => {
    if (!isString(path)) return null;
    return fileName(path) + (isString(format) ? ` → ${format}` : '') + (typeof maxEdge === 'number' ? `, ${maxEdge} px` : '');
  },
};
/** One of the application's own tools that the person can switch off. */
const readyTool = (item: ThreadItem): ReadyToolName | null => {
  const called = ownTool(item);
  return called !== null && !called.isBrowser && isOneOf(called.tool, READY_TOOL_NAMES) ? called.tool : null;
};

const MEMORY_TOOLS = ['search_memories', 'list_memories', 'remember', 'forget_memory', 'set_memory_inclusion'] as const;
const SKILL_TOOL = 'read_local_skill';
const SCREEN_TOOL = 'capture_screen';
const COMPUTER_USE = /(?:^|[-_])computer[-_]use$/;

const BROWSER_TEXTS = {
  open: 'status.agent.browserOpening',
  navigate: 'status.agent.browserOpening',
  snapshot: 'status.agent.browserReading',
  screenshot: 'status.agent.browserReading',
  status: 'status.agent.browserReading',
  list_tabs: 'status.agent.browserReading',
  wait_for: 'status.agent.browserReading',
  click: 'status.agent.browserClicking',
  type: 'status.agent.browserTyping',
  fill_fields: 'status.agent.browserTyping',
  press: 'status.agent.browserTyping',
} as const;

/** What a step does that has words of its own in place of a row with tool and target; null for any other. */
const ownPhrase = (item: ThreadItem): string | null => {
  const called = ownTool(item);
  if (called?.isBrowser) {
    const key = Object.hasOwn(BROWSER_TEXTS, called.tool) ? BROWSER_TEXTS[called.tool as keyof typeof BROWSER_TEXTS] : null;
    return sourceText(key ?? 'status.agent.browserActing');
  }
  if (called !== null && isOneOf(called.tool, MEMORY_TOOLS)) return sourceText('status.agent.toolMemory');
  if (called?.tool === SKILL_TOOL || (item.name === 'Skill' && isString(item.skill) && item.skill !== '')) {
    return sourceText('status.agent.toolSkill');
  }
  if (called?.tool === SCREEN_TOOL) return sourceText('status.agent.toolScreen');
  if (
    [item.server, item.namespace, mcpToolName(item.name)?.server].some((server) => isString(server) && COMPUTER_USE.test(server))
  ) {
    return sourceText('status.agent.toolComputer');
  }
  return readyTool(item) === null ? null : sourceText('status.agent.toolWorking');
};

const ACTION_TEXTS = {
  command: 'status.agent.toolCommand',
  read: 'status.agent.toolReading',
  search: 'status.agent.toolSearching',
  edit: 'status.agent.toolEditing',
  web: 'status.agent.toolWeb',
  message: 'status.agent.toolMessage',
  tool: 'status.agent.toolWorking',
} as const;

/** The same while the step runs and in the record of the turn. */
const toolProgressText = (item: ThreadItem): string | null =>
  isToolItem(item) ? (ownPhrase(item) ?? sourceText(ACTION_TEXTS[toolStepInfo(item)?.action ?? 'tool'])) : null;

/** The agents that a message of this agent goes to; empty for any other step. */
const messageRecipients = (item: ThreadItem): string[] => {
  if (ownTool(item)?.tool !== 'send_message') return [];
  const { recipientAgentIds } = toolArguments(item);
  return (Array.isArray(recipientAgentIds) ? recipientAgentIds.filter(isIdentifier) : []).slice(
    0,
    INPUT_LIMITS.messageRecipients,
  );
};

/** The argument that says best what a tool works on, the first that is there. */
const TARGET_KEYS = [
  'file_path',
  'notebook_path',
  'path',
  'filePath',
  'url',
  'query',
  'pattern',
  'description',
  'prompt',
  'title',
  'name',
  'id',
];
const changedPath = ({ changes }: ThreadItem): unknown =>
  Array.isArray(changes) && isDynamicRecord(changes[0]) ? changes[0].path : null;

const itemTarget = (item: ThreadItem): string | null => {
  const given = toolArguments(item);
  const targets = [item.target, ...TARGET_KEYS.map((key) => given[key]), item.query, changedPath(item)];
  const target = targets.find((value) => isString(value) && value.trim() !== '');
  return isString(target) ? maskedLine(target, STEP_TEXT_LIMIT) : null;
};

const shownName = (name: unknown, type: string): string =>
  maskedStart(isString(name) && name !== '' ? name : type, TOOL_NAME_LIMIT);

const toolStepInfo = (item: ThreadItem): ToolStepInfo | null => {
  if (!isToolItem(item) || ownPhrase(item) !== null) return null;
  const { type, name } = item;
  if (ownTool(item)?.tool === 'send_message') return { action: 'message', toolName: 'send_message', target: null };
  const action = toolAction(item);
  if (action !== 'tool') return { action, toolName: shownName(name, type), target: itemTarget(item) };

  const named = mcpToolName(name);
  const called = ownTool(item);
  const server = called !== null ? 'tevu' : (named?.server ?? item.server ?? item.namespace);
  const tool = called?.tool ?? named?.tool ?? item.tool ?? name;
  const toolName = shownName(tool, type);
  const label = isString(server) && server !== '' ? maskedLine(`${server} · ${toolName}`, STEP_TEXT_LIMIT) : null;
  return { action, toolName, target: label ?? itemTarget(item) };
};

const toolTraceDetail: ToolSteps['toolTraceDetail'] = (item) => {
  const tool = readyTool(item);
  const detail = tool === null ? null : READY_TOOL_DETAILS[tool](toolArguments(item));
  const recipientAgentIds = messageRecipients(item);
  return {
    command: isString(item.command) ? maskedStart((readCommand(item.command) ?? '').trim(), STEP_TEXT_LIMIT) : null,
    recipientAgentIds: recipientAgentIds.length === 0 ? null : recipientAgentIds,
    tool,
    detail: detail === null ? null : maskedLine(detail, STEP_TEXT_LIMIT),
  };
};

export const toolSteps: ToolSteps = {
  isToolItem,
  toolFailed,
  toolProgressText,
  toolStepInfo,
  toolTraceDetail,
};
