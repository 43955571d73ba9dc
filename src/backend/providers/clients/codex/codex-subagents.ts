import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ConversationSubagent } from '@tevu/contracts/turn-records';
import type { ThreadItem } from '../contract.ts';
import { endSubagent, newSubagent, reportSubagent } from '../subagents.ts';

const ENDS: Readonly<Record<string, 'completed' | 'failed' | 'stopped'>> = {
  completed: 'completed',
  errored: 'failed',
  failed: 'failed',
  notFound: 'failed',
  interrupted: 'stopped',
  shutdown: 'stopped',
};
const textOr = <Other>(value: unknown, other: Other): string | Other => (isString(value) ? value : other);

/**
 * Codex tells of its subagents by tool items of the turn that started them. Answers the new list, or null when the item changes
 * nothing of it.
 */
export const foldCodexSubagentItem = (
  current: readonly ConversationSubagent[],
  item: ThreadItem,
  time: string,
): ConversationSubagent[] | null => {
  const subagents = current.map((subagent) => ({ ...subagent, steps: [...subagent.steps] }));
  const receivers = Array.isArray(item.receiverThreadIds) ? item.receiverThreadIds.filter(isString) : [];
  let changed = false;
  if (item.tool === 'spawnAgent') {
    const prompt = textOr(item.prompt, null);
    const title = prompt?.trim().split('\n', 1)[0] ?? '';
    for (const id of receivers) {
      if (subagents.some((known) => known.id === id)) continue;
      subagents.push(newSubagent({ id, title, agentType: textOr(item.model, null), prompt, startedAt: time }));
      changed = true;
    }
    if (item.status === 'failed') {
      for (const subagent of subagents) {
        if (receivers.includes(subagent.id)) changed = endSubagent(subagent, 'failed', time) || changed;
      }
    }
  }
  const states = isDynamicRecord(item.agentsStates) ? item.agentsStates : {};
  for (const subagent of subagents) {
    const state = Object.hasOwn(states, subagent.id) ? states[subagent.id] : null;
    if (!isDynamicRecord(state) || !isString(state.status) || !Object.hasOwn(ENDS, state.status)) continue;
    const status = ENDS[state.status] ?? 'stopped';
    const message = textOr(state.message, '');
    if (subagent.status !== 'running') continue;
    if (status === 'completed') reportSubagent(subagent, message);
    changed = endSubagent(subagent, status, time, status === 'completed' ? null : message || null) || changed;
  }
  return changed ? subagents : null;
};
