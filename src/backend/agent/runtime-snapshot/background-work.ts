import type { AgentEvent } from '@tevu/contracts/agent-events';
import { cutText } from '@tevu/contracts/clip-text';
import { type AgentBackgroundWork, isAgentBackgroundWork, RUNTIME_TEXT } from '@tevu/contracts/runtime-snapshot';
import { isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { redactText } from '../../core/logger.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import type { BackgroundWorkList } from '../turns/collaborators.ts';

type Items = AgentBackgroundWork['items'];
interface ReportedWork {
  readonly client: AgentProviderClient;
  readonly work: AgentBackgroundWork;
}

/** What agent programs keep running beside their turns, as each of them told last. Nothing of it outlives its program. */
export class BackgroundWork implements BackgroundWorkList {
  readonly #emit: (event: AgentEvent) => void;
  readonly #reported = new Map<string, ReportedWork>();

  constructor({ emit }: { readonly emit: (event: AgentEvent) => void }) {
    this.#emit = emit;
  }

  /** An empty list ends only what the same program had told of. */
  replace(client: AgentProviderClient, agentId: string, threadId: string, items: Items): void {
    const work = { agentId, threadId, items };
    const key = JSON.stringify([agentId, threadId]);
    const before = this.#reported.get(key);
    if (!isAgentBackgroundWork(work)) return;
    if (items.length > 0) this.#reported.set(key, { client, work });
    else if (before?.client === client) this.#reported.delete(key);
    else return;
    this.#emit({ type: 'background-work-changed', ...work });
  }

  clientEnded(client: AgentProviderClient): void {
    for (const [key, { client: owner, work }] of this.#reported) {
      if (owner !== client) continue;
      this.#reported.delete(key);
      this.#emit({ type: 'background-work-changed', ...work, items: [] });
    }
  }

  snapshot(): AgentBackgroundWork[] {
    return structuredClone(Array.from(this.#reported.values(), ({ work }) => work));
  }
}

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
