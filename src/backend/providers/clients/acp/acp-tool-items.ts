/** Tool calls of the protocol as steps of a turn. */
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../contract.ts';
import { lineDiff } from '../line-diff.ts';

const STATUS: Readonly<Record<string, string>> = {
  pending: 'in_progress',
  in_progress: 'in_progress',
  completed: 'completed',
  failed: 'failed',
};
const CHANGING_KINDS: readonly unknown[] = ['edit', 'delete', 'move'];

const recordsIn = (value: unknown): DynamicRecord[] => (Array.isArray(value) ? value.filter(isDynamicRecord) : []);
const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const filled = (value: unknown): string | null => (isString(value) && value.trim() !== '' ? value : null);

/** An update holds only what has changed. */
export const mergedToolCall = (known: DynamicRecord, update: DynamicRecord): DynamicRecord => ({
  ...known,
  ...Object.fromEntries(Object.entries(update).filter(([, value]) => value !== undefined && value !== null)),
});

/** The command that a call runs, whole, in whichever way its program tells it. Null for a call that runs none. */
export const commandOfToolCall = ({ kind, rawInput, title }: DynamicRecord): string | null => {
  const { command, commands, cmd } = recordOf(rawInput);
  const given = command ?? commands ?? cmd;
  const parts = Array.isArray(given) ? given.map((part) => (isString(part) ? part : JSON.stringify(part))) : [];
  const text = Array.isArray(given) ? parts.join(given === commands ? '\n' : ' ') : filled(given);
  if (text) return text;
  // A program that tells no input has the command in the title.
  return kind === 'execute' && !isDynamicRecord(rawInput) ? filled(title) : null;
};

/** The files that a call changes: where it says that it works, and the path that it was given. */
export const fileChangePaths = (toolCall: unknown): string[] => {
  const { content, locations, rawInput } = recordOf(toolCall);
  const { path, file_path: filePath = path, filePath: otherPath = filePath } = recordOf(rawInput);
  const named = [...recordsIn(locations), ...recordsIn(content).filter(({ type }) => type === 'diff')].map((entry) => entry.path);
  return [...new Set([...named, path, otherPath].filter((one): one is string => filled(one) !== null))];
};

/** The changes as Codex tells them, which every reader of steps and approvals knows. */
export const fileChangesOfToolCall = (toolCall: unknown): object[] =>
  recordsIn(recordOf(toolCall).content).flatMap(({ type, path, oldText, newText }) => {
    if (type !== 'diff' || !isString(path) || !isString(newText)) return [];
    if (!isString(oldText)) return [{ path, kind: { type: 'add' }, diff: newText }];
    return [{ path, kind: { type: 'update' }, diff: lineDiff(oldText, newText) }];
  });

export const isFileChange = ({ kind }: DynamicRecord): boolean => CHANGING_KINDS.includes(kind);

const answerOf = ({ content, rawOutput }: DynamicRecord): unknown => {
  const texts = recordsIn(content).flatMap(({ type, content: block }) => {
    const { text } = recordOf(block);
    return type === 'content' && isString(text) ? [text] : [];
  });
  if (texts.length > 0) return texts.join('\n');
  const { output, stdout = output } = recordOf(rawOutput);
  return isString(stdout) ? stdout : rawOutput;
};

/** A tool of a server, as programs name it: "server_tool", "server__tool" or "server.tool". Cline adds what it was given. */
const OWN_TOOL = /^(?:mcp__)?tevu(?:__|[_.:/-])(\w{1,64})(?:: \{.*)?$/s;
const ownToolNamed = ({ _meta, name, rawInput, title }: DynamicRecord): string | null => {
  const { tool_name: called } = recordOf(rawInput);
  const { server_name: server, tool_name: tool } = recordOf(recordOf(recordOf(_meta)['gemini-cli']).mcp);
  if (server === 'tevu' && isString(tool)) return `tevu.${tool}`;
  for (const text of [called, name, title]) {
    const [, tool] = (isString(text) && OWN_TOOL.exec(text.trim())) || [];
    if (tool !== undefined) return `tevu.${tool}`;
  }
  return null;
};

export const toolItem = (id: string, call: DynamicRecord): ThreadItem => {
  const status = STATUS[String(call.status ?? 'pending')] ?? 'in_progress';
  const changes = isFileChange(call) ? fileChangesOfToolCall(call) : [];
  if (changes.length > 0) return { type: 'fileChange', id, status, changes };
  const own = ownToolNamed(call);
  const { tool_input: inner } = recordOf(call.rawInput);
  const command = own === null ? commandOfToolCall(call) : null;
  const target = fileChangePaths(call)[0];
  const exitCode = recordOf(recordOf(call.rawOutput).metadata).exit ?? recordOf(call.rawOutput).exitCode;
  return {
    type: 'toolCall',
    id,
    name: own ?? filled(call.name) ?? (command === null ? filled(call.title) : 'shell') ?? String(call.kind ?? 'tool'),
    status,
    ...(own === null && isString(call.kind) && { toolKind: call.kind }),
    ...(command !== null && { command }),
    ...(own === null && command === null && target !== undefined && { target }),
    ...(typeof exitCode === 'number' && { exitCode }),
    ...(call.rawInput !== undefined && { stepInput: (own !== null && inner) || call.rawInput }),
    ...(status !== 'in_progress' && { stepOutput: answerOf(call) }),
  };
};
