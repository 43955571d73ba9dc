/*
 * Derives the state of each listed agent from turns, tasks, waits and replies, and shares it with
 * the sidebar. Waits and agents with helpers are computed once for the whole list, then
 * sidebarAgentState combines them with the other activity in one memo per agent. Comparisons by
 * value along the way stop a change that makes no difference from spreading further.
 */
import type { SidebarAgentState } from '@tevu/ui/features/agent-state/agent-state.ts';
import { type Accessor, createMemo, mapArray } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';
import { useConversation } from '../conversation/conversation-context.tsx';
import { threadKey } from '../conversation/model/keys.ts';
import { useTurns } from '../conversation/turns-context.tsx';
import { samePlainValue } from '../settings/plain-values.ts';
import { useAgents } from '../workspace/agents-context.tsx';
import { useAgentTasks } from '../workspace/threads/agent-tasks-context.tsx';
import { type AgentActivity, agentWaits, sidebarAgentState } from './agent-states.ts';
import { createLatestAnswers } from './latest-answers.ts';

/** What each agent of the shown space is doing, in the words that every mark of it understands. */
const agentStates = createSimpleContext({
  name: 'AgentStates',
  init: () => {
    const { agentList } = useAgents();
    const turns = useTurns();
    const tasks = useAgentTasks();
    const { unreadReplies, recentReplies } = useConversation();
    // agentWaits builds a new Map on each run, which by identity would always count as changed.
    // Comparing the entries as arrays keeps readers quiet when the waits are the same.
    const waits = createMemo(() => agentWaits(turns), undefined, {
      equals: (one, other) => samePlainValue([...one], [...other]),
    });
    const withHelpers = createMemo(
      () => {
        // Helpers count in two ways: background work of kind 'agent' in the agent's current
        // thread, or any of its task threads running. No background work gives undefined, which
        // the comparison with true turns into false.
        const isAtWork = ({ id, threadId }: { readonly id: string; readonly threadId: string | null }): boolean =>
          turns.backgroundWork[threadKey(id, threadId)]?.some(({ kind }) => kind === 'agent') === true ||
          tasks.threadsOf(id).some(({ state }) => state === 'running');
        return new Set(agentList().flatMap((agent) => (isAtWork(agent) ? agent.id : [])));
      },
      undefined,
      { equals: (one, other) => samePlainValue([...one], [...other]) },
    );
    const activity: AgentActivity = {
      activeTurns: turns.activeTurns,
      startingMessage: turns.startingMessage,
      queues: turns.queues,
      failedTurns: turns.failedTurns,
      usageLimits: turns.usageLimits,
      unreadReplies,
      recentReplies,
      // Read through a getter so that the memo of an agent subscribes when it computes its state.
      // A plain value would be frozen at setup.
      get withHelpers() {
        return withHelpers();
      },
      get waits() {
        return waits();
      },
    };
    /** One for each agent, so that only what shows this agent hears of its changes. */
    const states = mapArray(agentList, ({ id }): [string, Accessor<SidebarAgentState | null>] => [
      id,
      createMemo(() => sidebarAgentState(id, activity), null, { equals: samePlainValue }),
    ]);
    // Rebuilt when the list of agents changes, not when a state does, because the map holds
    // accessors instead of states.
    const byAgent = createMemo(() => new Map(states()));
    return {
      latestAnswers: createLatestAnswers(),
      // An id outside the list gives null, the same as an agent with nothing to show.
      agentState: (agentId: string): SidebarAgentState | null => byAgent().get(agentId)?.() ?? null,
      /** Agents that need the person for something. */
      waitingAgentIds: createMemo(() => [...waits().keys()], undefined, { equals: samePlainValue }),
    };
  },
});
export const AgentStatesProvider = agentStates.provider;
export const useAgentStates = agentStates.use;
