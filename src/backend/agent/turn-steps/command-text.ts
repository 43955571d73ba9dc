/**
 * The command of an approval, as the person reads it before anything is allowed. Of all that the agent sent, only values that are
 * known to be secret are masked: a rule that guesses secrets by their form could hide a command inside quotes.
 */
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import { markRegisteredSecrets } from '../../core/logging/registered-secrets.ts';

const printable = (value: unknown): string => (isString(value) ? value : (JSON.stringify(value) ?? String(value)));

/** Inputs that say where a command runs, or with which rights. */
const CONTEXT_KEY =
  /^(?:cwd|dir|env(?:ironment)?(?:_?var(?:iable)?s)?|work(?:ing)?_?dir(?:ectory)?|shell)$|sandbox|escalat|permission|privilege|elevat|sudo|root|admin|dangerous/i;

/** A command that runs elsewhere, or with more rights, must not look like a plain one. */
export const withCommandContext = (command: string, input: unknown): string => {
  if (!isDynamicRecord(input)) return command;
  const context = Object.entries(input).filter(([key, value]) => CONTEXT_KEY.test(key) && value !== undefined && value !== null);
  return [command, ...context.map(([key, value]) => `${key}: ${printable(value)}`)].join('\n');
};

/** Only where the system keeps its shells: another program of that name must be seen. */
const SHELL = /^(?:(?:\/usr(?:\/local)?|\/opt\/homebrew)?\/bin\/)?(?:ba|z|da)?sh$/;
const isTextList = (value: unknown): value is string[] => Array.isArray(value) && value.length > 0 && value.every(isString);

/** What a shell is given to run: `bash -lc "echo hi"` is "echo hi" to a person. Null for any other call. */
const shellScript = (parts: readonly string[]): string | null => {
  const [shell = '', flag = '', script = ''] = parts;
  return parts.length === 3 && SHELL.test(shell) && (flag === '-c' || flag === '-lc') && script !== '' ? script : null;
};

const WORDS = /(?:'[^']*'|"(?:[^"\\$`]|\\[^\n])*"|\\[^\n]|[\w@%+=:,./-])+/g;
const QUOTED = /'([^']*)'|"((?:[^"\\]|\\.)*)"|\\(.)/gs;
/** The words of a line in which nothing is left for a shell to work out; null for any other line. */
const plainWords = (line: string): string[] | null => {
  const words = line.match(WORDS) ?? [];
  if (words.join(' ') !== line) return null;
  const plain = (_: string, single?: string, double?: string, escaped?: string): string =>
    single ?? double?.replace(/\\([$`"\\])/g, '$1') ?? escaped ?? '';
  return words.map((word) => word.replace(QUOTED, plain));
};

/** The command without the shell that runs it. Some programs name both, as a list or in one line. */
export const readCommand = (command: unknown): string | null => {
  if (isTextList(command)) return shellScript(command) ?? command.join(' ');
  if (!isString(command) || command.trim() === '') return null;
  return shellScript(plainWords(command) ?? []) ?? command;
};

/** Of the parameters with which a program asks; null when they name no command. */
export const commandText = (params: unknown): string | null => {
  const command = isDynamicRecord(params) ? readCommand(params.command) : null;
  return command && markRegisteredSecrets(command);
};

/** Of the input of a tool that runs a command. */
export const executeCommand = (input: unknown): string => {
  const command = isDynamicRecord(input) ? readCommand(input.command ?? input.cmd) : null;
  return markRegisteredSecrets(command === null ? printable(input) : withCommandContext(command, input));
};

const COMPUTER_USE = /^(?:mcp__)?(?:tevu[-_])?computer[-_]use(?:__|[./])(\w+)$/;
/** The tool's own name within the computer-use server; null for any other tool. */
const computerUseTool = (name: string): string | null => COMPUTER_USE.exec(name.trim())?.[1] ?? null;
const ownName = (name: string): string => computerUseTool(name) ?? name.trim();

export const computerUseCommandText = (toolName: string, input: unknown): string => {
  const given: DynamicRecord = isDynamicRecord(input) ? input : {};
  const target = isDynamicRecord(given.target) ? given.target : {};
  const processId = given.pid ?? target.pid;
  const windowId = given.window_id ?? given.windowId ?? target.window_id;
  const parts = [
    `computer_use ${ownName(toolName)}`,
    ...(isNumber(processId) ? [`pid=${processId}`] : []),
    ...(isNumber(windowId) ? [`window_id=${windowId}`] : []),
    ...(isString(given.url) && given.url.trim() !== '' ? [given.url.trim()] : []),
  ];
  return markRegisteredSecrets(parts.join(' '));
};

const RUN_TOOL = /run tool ["'`]([^"'`]+)["'`]/i;
/** The tool that an MCP server wants to be allowed, by the details of its question or by its words. */
export const namedConsentTool = (params: unknown): string | null => {
  if (!isDynamicRecord(params)) return null;
  const details = isDynamicRecord(params._meta) ? params._meta : {};
  const named = [details.tool, details.tool_name, details.toolName].find((name) => isString(name) && name.trim() !== '');
  const name = named ?? (isString(params.message) ? RUN_TOOL.exec(params.message)?.[1] : undefined);
  return isString(name) ? ownName(name) : null;
};
