/** The tasks that Claude leaves running in the background. */
import { cutText } from '@tevu/contracts/clip-text';
import { type AgentBackgroundWork, RUNTIME_TEXT } from '@tevu/contracts/runtime-snapshot';
import { isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { redactText } from '../../../core/logger.ts';

type Items = AgentBackgroundWork['items'];

const MOST_ITEMS = 50;
const CLAUDE_TASK_KINDS: Readonly<Record<string, Items[number]['kind']>> = {
  local_bash: 'shell',
  shell: 'shell',
  monitor: 'monitor',
  mcp: 'mcp',
  mcp_task: 'mcp',
};

/** The tasks that Claude lists, without their commands. `started` remembers since when each of them has been listed. */
export const claudeBackgroundWork = (tasks: readonly unknown[], started: Map<string, string>, now: string): Items => {
  const items: Items = [];
  for (const task of tasks) {
    if (items.length === MOST_ITEMS) break;
    if (!isDynamicRecord(task) || task.ambient === true) continue;
    const { task_id: id, task_type: type, description } = task;
    const kind = isString(type) ? ownValue(CLAUDE_TASK_KINDS, type) : undefined;
    if (!isString(id) || id === '' || kind === undefined) continue;
    const startedAt = started.get(id) ?? now;
    started.set(id, startedAt);
    items.push({
      id,
      kind,
      title: cutText(redactText(isString(description) ? description.trim() : ''), RUNTIME_TEXT),
      startedAt,
    });
  }
  return items;
};
