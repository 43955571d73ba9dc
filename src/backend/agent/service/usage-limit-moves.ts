import { randomUUID } from 'node:crypto';
import {
  type AgentModelChoice,
  type AgentUsageLimitReturn,
  DEFAULT_PROVIDER_ACCOUNT,
  sameAgentModelChoice,
} from '@tevu/contracts/agents';
import { MODEL_SWITCH_ITEM_TYPE_PREFIX } from '@tevu/contracts/conversation-item-types';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import type { AgentUpdate } from '../roster/agent-store.ts';
import { modelChoiceOf, type StoredAgent } from '../roster/stored-agent.ts';
import { limitKey } from '../usage-limits/usage-limit-gate.ts';
import type { AgentUpdates } from './agent-updates.ts';
import type { AgentCollaborators } from './collaborators.ts';

export interface UsageLimitMoves {
  /** Moves the agent when its model cannot answer, or its own one can again. True: a drain of the agent follows by itself. */
  followUsageLimit(agentId: string): boolean;
  /** The same for all agents, once it is known of a model that it is held or free. */
  followUsageLimits(): void;
}

type SwitchReason = 'usage-limit' | 'usage-limit-ended' | 'provider-error' | 'provider-error-ended';
interface Move {
  readonly change: AgentUpdate;
  readonly reason: SwitchReason;
}

export const usageLimitMoves = (
  { agents: { store }, conversations, events, mailbox, providers, turns, usageLimits }: AgentCollaborators,
  updates: AgentUpdates,
): UsageLimitMoves => {
  const isAtWork = (agentId: string): boolean =>
    mailbox.hasStartedDelivery(agentId) || conversations.runtime.anyWorkingSnapshot(agentId) !== null;

  /** As the settings of backup models show it. */
  const isReady = ({ provider, model, providerAccountId = DEFAULT_PROVIDER_ACCOUNT }: AgentModelChoice): boolean => {
    const status = providers.status().providers?.find(({ id }) => id === provider);
    if (status === undefined || status.off || status.state !== 'available') return false;
    const isConnected = status.accounts
      ? status.accounts.some(({ id, state }) => id === providerAccountId && state === 'connected')
      : providerAccountId === DEFAULT_PROVIDER_ACCOUNT;
    return isConnected && providers.models.current.some((option) => option.provider === provider && option.id === model);
  };
  const isUsable = (choice: AgentModelChoice): boolean => isReady(choice) && !usageLimits.isHeld(choice);

  const runtimeOf = ({ provider, model, providerAccountId }: AgentModelChoice) => ({
    provider,
    model,
    providerAccountId: providerAccountId ?? null,
  });

  const hasWaitingWork = (agentId: string): boolean =>
    mailbox.queuedDeliveryIds(agentId).length > 0 || mailbox.queuedTaskIds(agentId).length > 0;

  const moveOf = (agentId: string): Move | null => {
    const agent = store.get(agentId);
    if (!agent || isAtWork(agentId)) return null;
    const own = modelChoiceOf(agent);
    const { usageLimitReturn: left, backupModels, reasoningEffort } = agent;
    if (left && isUsable(left)) {
      const reason = left.cause === 'provider-error' ? 'provider-error-ended' : 'usage-limit-ended';
      return {
        change: { agentId, ...runtimeOf(left), reasoningEffort: left.reasoningEffort, usageLimitReturn: null },
        reason,
      };
    }
    if (!backupModels?.automatic) return null;
    const isLimited = !usageLimits.mayDrain(agentId);
    // TODO(channels): work of channels counts too.
    if ((!isLimited && !usageLimits.isFailed(limitKey(agent))) || !hasWaitingWork(agentId)) return null;
    const backup = backupModels.order.find((choice) => !sameAgentModelChoice(choice, own) && isUsable(choice));
    if (backup === undefined) return null;
    const leaves: AgentUsageLimitReturn = left ?? {
      ...own,
      reasoningEffort,
      ...(!isLimited && { cause: 'provider-error' as const }),
    };
    return {
      change: { agentId, ...runtimeOf(backup), reasoningEffort, usageLimitReturn: leaves },
      reason: isLimited ? 'usage-limit' : 'provider-error',
    };
  };

  const noteSwitch = ({ id: agentId, provider, model }: StoredAgent, reason: SwitchReason): void => {
    const option = providers.models.current.find((listed) => listed.provider === provider && listed.id === model);
    const texts = {
      'usage-limit': sourceText('status.agent.modelSwitch.usageLimit', { model: option?.name ?? model }),
      'usage-limit-ended': sourceText('status.agent.modelSwitch.usageLimitEnded', { model: option?.name ?? model }),
      'provider-error': sourceText('status.agent.modelSwitch.providerError', { model: option?.name ?? model }),
      'provider-error-ended': sourceText('status.agent.modelSwitch.providerErrorEnded', { model: option?.name ?? model }),
    };
    try {
      conversations.runtime.change({ agentId }, { type: 'thread.model-switched' }, ({ messages }) => {
        messages.push({
          id: `model-switch-${randomUUID()}`,
          author: 'system',
          source: 'system',
          text: texts[reason],
          createdAt: new Date().toISOString(),
          status: 'completed',
          itemType: `${MODEL_SWITCH_ITEM_TYPE_PREFIX}${reason}`,
        });
      });
    } catch (failure) {
      events.emitError('model_switch_marker_failed', failure, agentId);
    }
  };

  /** The agent may have changed since it was looked at: the move is decided once more. */
  const follow = Effect.fnUntraced(function* (agentId: string) {
    const move = moveOf(agentId);
    const moved = move && (yield* Effect.result(updates.updateAgent(move.change)));
    const hasMoved = moved?._tag === 'Success';
    if (hasMoved) noteSwitch(moved.success, move!.reason);
    else if (moved) events.emitError('model_switch_failed', moved.failure, agentId);
    turns.drain.scheduleDrain(agentId, hasMoved);
  });

  const followUsageLimit = (agentId: string): boolean => {
    updates.applyPendingRuntime(agentId);
    if (moveOf(agentId) === null) return false;
    Effect.runFork(follow(agentId));
    return true;
  };
  return {
    followUsageLimit,
    followUsageLimits: () => {
      for (const { id } of store.list()) if (!followUsageLimit(id)) turns.drain.scheduleDrain(id, false);
    },
  };
};
