/** Decides what happens when Claude asks whether it may use a tool. */
import { randomUUID } from 'node:crypto';
import { resolve } from 'node:path';
import type { CanUseTool, PermissionResult } from '@anthropic-ai/claude-agent-sdk';
import { type DynamicRecord, isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { lineDiff } from '../line-diff.ts';
import { CLAUDE_COMPUTER_USE_BROWSER, COMPUTER_USE_BROWSER_DENIED } from './claude-hooks.ts';
import { claudeWriteOutsideRoots, WRITE_TOOLS } from './claude-places.ts';

/** They change nothing and run nothing. All other tools are asked for: new versions bring new ones. */
const HARMLESS_TOOLS = [
  ...['Read', 'NotebookRead', 'Grep', 'Glob', 'LS', 'TodoWrite', 'TodoRead', 'BashOutput', 'TaskOutput', 'KillShell', 'TaskStop'],
  ...['TaskCreate', 'TaskUpdate', 'TaskGet', 'TaskList', 'Agent', 'Task', 'Skill', 'ToolSearch', 'ListMcpResources'],
  ...['ReadMcpResource', 'ListMcpResourcesTool', 'ReadMcpResourceTool', 'EnterPlanMode', 'ExitPlanMode', 'WebSearch', 'WebFetch'],
];
const isOwnTool = (tool: string): boolean => /^mcp__tevu(?:_browser)?__\w+$/.test(tool);

export interface ClaudePermissionPorts {
  readonly cwd: string;
  readonly roots: readonly string[];
  readonly isWorkspaceOnly: boolean;
  /** Asks the person, and answers what the client contract says. */
  readonly ask: (method: string, params: object, signal: AbortSignal) => Promise<unknown>;
}

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});

const changesOf = (
  tool: string,
  { file_path: path, content, old_string: old, new_string: fresh, edits }: DynamicRecord,
): object[] => {
  if (!isString(path)) return [];
  if (tool === 'Write' && isString(content)) return [{ path, kind: { type: 'add' }, diff: content }];
  const all = Array.isArray(edits) ? edits.filter(isDynamicRecord) : [{ old_string: old, new_string: fresh }];
  const hunks = all.flatMap(({ old_string: from, new_string: to }) =>
    isString(from) && isString(to) ? [lineDiff(from, to)] : [],
  );
  return hunks.length === 0 ? [] : [{ path, kind: { type: 'update' }, diff: hunks.join('\n') }];
};

/** All that a tool is given, so that nobody allows it unseen. */
const toolText = (tool: string, input: DynamicRecord): string => {
  const [, server, name] = /^mcp__(.+?)__(.+)$/.exec(tool) ?? [];
  const called = server === undefined ? tool : `${server} · ${name}`;
  return Object.keys(input).length === 0 ? called : `${called}\n${JSON.stringify(input, null, 2)}`;
};

interface Request {
  readonly method: string;
  readonly params: object;
}
const requestFor = (tool: string, input: DynamicRecord, { cwd, isWorkspaceOnly, roots }: ClaudePermissionPorts): Request => {
  const command = 'item/commandExecution/requestApproval';
  if (tool === 'Bash' || tool === 'Monitor') {
    return { method: command, params: { cwd, command: isString(input.command) ? input.command : toolText(tool, input) } };
  }
  if (!WRITE_TOOLS.includes(tool)) return { method: command, params: { cwd, command: toolText(tool, input) } };
  const given = input.file_path ?? input.notebook_path;
  const path = isString(given) ? resolve(cwd, given) : null;
  const outside = isWorkspaceOnly ? claudeWriteOutsideRoots(tool, input, cwd, roots) : null;
  return {
    method: 'item/fileChange/requestApproval',
    params: {
      ...{ cwd, paths: path === null ? [] : [path], grantRoot: null, changes: changesOf(tool, { ...input, file_path: path }) },
      ...(isWorkspaceOnly && { withinReach: outside === null }),
    },
  };
};

const questionOf = (question: DynamicRecord, index: number): object => ({
  id: `question-${index}`,
  header: isString(question.header) ? question.header : 'Question',
  question: isString(question.question) ? question.question : 'Claude needs more information.',
  ...(Array.isArray(question.options) && { options: question.options }),
  ...(question.multiSelect === true && { multiSelect: true }),
});

const askPerson = async (
  input: DynamicRecord,
  { ask }: ClaudePermissionPorts,
  id: string,
  signal: AbortSignal,
): Promise<PermissionResult> => {
  const asked = (Array.isArray(input.questions) ? input.questions.filter(isDynamicRecord) : []).map(questionOf);
  const reply = recordOf(await ask('item/tool/requestUserInput', { itemId: id, questions: asked }, signal));
  const given = recordOf(reply.answers);
  const answers = (asked as { readonly id: string; readonly question: string }[]).map(({ id: questionId, question }) => {
    const { answers: texts } = recordOf(ownValue(given, questionId));
    return [question, Array.isArray(texts) ? texts.filter(isString).join(', ') : ''];
  });
  return {
    behavior: 'allow',
    updatedInput: {
      ...{ questions: input.questions, answers: Object.fromEntries(answers) },
      ...(isString(reply._auto) && { _auto: reply._auto }),
    },
  };
};

export const claudePermissions =
  (ports: ClaudePermissionPorts): CanUseTool =>
  async (tool, input, { signal, toolUseID: id = randomUUID() }) => {
    const allowed: PermissionResult = { behavior: 'allow', updatedInput: input };
    const isOutside = ports.isWorkspaceOnly && claudeWriteOutsideRoots(tool, input, ports.cwd, ports.roots) !== null;
    if (!isOutside) {
      if (tool === 'AskUserQuestion') return askPerson(input, ports, id, signal);
      if (CLAUDE_COMPUTER_USE_BROWSER.test(tool)) return { behavior: 'deny', message: COMPUTER_USE_BROWSER_DENIED };
      if (HARMLESS_TOOLS.includes(tool) || isOwnTool(tool)) return allowed;
    }
    const { method, params } = requestFor(tool, input, ports);
    const { decision } = recordOf(await ports.ask(method, { ...params, itemId: id }, signal));
    return decision === 'accept' ? allowed : { behavior: 'deny', message: 'The user declined this request.' };
  };
