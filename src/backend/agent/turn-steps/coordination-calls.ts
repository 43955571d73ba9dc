/**
 * Tools with which agents coordinate among themselves: a program may call them without asking the person. Only names that say
 * whose tool it is count. A bare "send_message" may belong to the MCP server of anybody.
 */
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { qualifiedOwnTool } from './own-tools.ts';

const COORDINATION_TOOLS: readonly string[] = [
  'send_message',
  'list_agents',
  'remember',
  'search_memories',
  'list_memories',
  'forget_memory',
  'set_memory_inclusion',
  'channel_assign',
  'channel_forget_memory',
  'routine_no_update',
  'await_event',
  'close_wait',
  'list_waits',
  'tool_search',
  'tool_describe',
  'ask_user',
  'acknowledge_request',
];

const NAME_FIELDS = ['name', 'tool', 'toolName', 'tool_name'] as const;
const ARGUMENT_FIELDS = ['arguments', 'args', 'input', 'parameters', 'tool_input'] as const;
const BRIDGE = 'tool_call';
const MOST_WRAPPERS = 3;

const readRecord = (value: unknown): DynamicRecord | null => {
  if (isDynamicRecord(value)) return value;
  if (!isString(value)) return null;
  try {
    const parsed: unknown = JSON.parse(value);
    return isDynamicRecord(parsed) ? parsed : null;
  } catch {
    return null;
  }
};
const nameIn = (record: DynamicRecord | null): string | null => {
  const name = NAME_FIELDS.map((field) => record?.[field]).find((value) => isString(value) && value.trim() !== '');
  return isString(name) ? name : null;
};
const ownName = (name: string): string | null => {
  const own = qualifiedOwnTool(name);
  return own === null || own.isBrowser ? null : own.tool;
};

export interface BridgedCall {
  readonly name: string;
  readonly args: DynamicRecord;
}
/** The call inside the envelopes of the bridge tool, which some programs wrap several times. */
export const bridgedCall = (input: unknown, depth = 0): BridgedCall | null => {
  const envelope = depth > MOST_WRAPPERS ? null : readRecord(input);
  if (envelope === null) return null;
  const nested = ARGUMENT_FIELDS.map((field) => readRecord(envelope[field])).find((record) => record !== null) ?? null;
  const name = nameIn(envelope) ?? nameIn(nested);
  if (name === null) return null;
  if (name.trim() === BRIDGE || ownName(name) === BRIDGE) return nested && bridgedCall(nested, depth + 1);
  return { name, args: nested ?? envelope };
};

export const isTevuCoordinationCall = (toolName: string, input: unknown): boolean => {
  const tool = ownName(toolName);
  if (tool === BRIDGE) {
    const inner = bridgedCall(input);
    if (inner === null) return false;
    // The bridge calls the application's own tools only, so here a bare name is theirs.
    const name = qualifiedOwnTool(inner.name) === null ? `tevu.${inner.name.trim()}` : inner.name;
    return ownName(name) !== BRIDGE && isTevuCoordinationCall(name, inner.args);
  }
  if (tool === null || !COORDINATION_TOOLS.includes(tool)) return false;
  // A message with files reads them from the disk.
  const { paths } = isDynamicRecord(input) ? input : {};
  return tool !== 'send_message' || paths === undefined || (Array.isArray(paths) && paths.length === 0);
};
