/** What a tool was given and what it answered, as far as its item tells. */
import { patchText } from '@tevu/contracts/file-changes';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import { fileChangesOf } from './file-changes.ts';
import { toolSteps } from './tool-steps.ts';

export interface StepIo {
  readonly toolName: string;
  readonly input: string;
  readonly output: string;
  readonly exitCode: number | null;
}

/** The texts of an answer that comes in parts. Some split in the middle of a word, so a line ends only where one can end. */
const joinParts = (parts: readonly unknown[]): string | null => {
  let text = '';
  for (const part of parts) {
    if (!isDynamicRecord(part)) return null;
    const next = isString(part.text) ? part.text : `[${String(part.type)}]`;
    text += /[^\s}\]]$/.test(text) && /^[^\s{[]/.test(next) ? next : (text === '' || text.endsWith('\n') ? '' : '\n') + next;
  }
  return text;
};

const textOf = (value: unknown): string => {
  if (value === undefined || value === null) return '';
  if (isString(value)) return value;
  const parts = isDynamicRecord(value) ? value.content : value;
  const text = Array.isArray(parts) && parts.length > 0 ? joinParts(parts) : null;
  return text ?? JSON.stringify(value) ?? '';
};

const valuesOf = ({ type, ...item }: ThreadItem): readonly [input: unknown, output: unknown] => {
  if (type === 'commandExecution') return [item.command, item.aggregatedOutput];
  if (type === 'fileChange') return [patchText(fileChangesOf(item.changes)), null];
  if (type === 'webSearch') return [item.query, null];
  if (type === 'mcpToolCall' || type === 'toolCall') return [item.stepInput ?? item.arguments, item.stepOutput ?? item.result];
  if (type === 'dynamicToolCall') return [item.arguments, item.contentItems];
  return [null, null];
};

/** Null for a step that has no row to open. */
export const stepIoFromItem = (item: ThreadItem): StepIo | null => {
  const info = toolSteps.toolStepInfo(item);
  if (info === null) return null;
  const [input, output] = valuesOf(item);
  const { exitCode } = item;
  return {
    toolName: info.toolName,
    input: textOf(input),
    output: textOf(output),
    exitCode: Number.isSafeInteger(exitCode) ? (exitCode as number) : null,
  };
};
