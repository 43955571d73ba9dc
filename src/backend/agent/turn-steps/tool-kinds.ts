/** What the tools of each agent program do. A tool that no table knows is only a tool. */
import { ownValue } from '@tevu/contracts/runtime-values';
import type { TraceAction } from '@tevu/contracts/turn-records';
import type { ThreadItem } from '../../providers/clients/contract.ts';

type Actions = Readonly<Record<string, TraceAction>>;

/** By the type of the item. */
const ITEM_ACTIONS: Actions = {
  commandExecution: 'command',
  fileChange: 'edit',
  webSearch: 'web',
  imageView: 'read',
  collabAgentToolCall: 'tool',
};
/** By the kind that ACP agents give. Their titles are free text. */
const ACP_ACTIONS: Actions = {
  read: 'read',
  edit: 'edit',
  delete: 'edit',
  move: 'edit',
  search: 'search',
  execute: 'command',
  fetch: 'web',
};
const CLAUDE_ACTIONS: Actions = {
  Bash: 'command',
  BashOutput: 'command',
  KillShell: 'command',
  Monitor: 'command',
  Read: 'read',
  NotebookRead: 'read',
  Grep: 'search',
  Glob: 'search',
  LS: 'search',
  Edit: 'edit',
  MultiEdit: 'edit',
  Write: 'edit',
  NotebookEdit: 'edit',
  WebSearch: 'web',
  WebFetch: 'web',
};
/** Types whose items name their tool. */
const NAMED_TOOLS: readonly string[] = ['mcpToolCall', 'dynamicToolCall', 'toolCall'];

export const isToolItem = ({ type }: ThreadItem): boolean => Object.hasOwn(ITEM_ACTIONS, type) || NAMED_TOOLS.includes(type);

export const toolFailed = ({ status }: ThreadItem): boolean => status === 'failed' || status === 'declined';

const lookUp = (actions: Actions, key: unknown): TraceAction | undefined =>
  typeof key === 'string' ? ownValue(actions, key) : undefined;

export const toolAction = (item: ThreadItem): TraceAction =>
  lookUp(ITEM_ACTIONS, item.type) ??
  lookUp(ACP_ACTIONS, item.toolKind) ??
  lookUp(CLAUDE_ACTIONS, item.name) ??
  (typeof item.command === 'string' ? 'command' : 'tool');
