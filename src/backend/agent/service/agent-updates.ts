import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { HiddenAgents } from '@tevu/contracts/agent-requests';
import { type AgentModelOption, DEFAULT_PROVIDER_ACCOUNT, isProviderId, type ProviderAccountId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import type { Effect } from 'effect';
import type { AgentUpdate } from '../roster/agent-store.ts';
import { modelUnavailableError } from '../roster/settings/creation-model.ts';
import { standingProfileChanged } from '../roster/settings/standing-profile.ts';
import { modelChoiceOf, type StoredAgent } from '../roster/stored-agent.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, AgentSettingsRefused, sync } from './failures.ts';
import { effortOf, type RuntimeRequest } from './starting-runtime.ts';

export interface UpdateOptions {
  /** The agent that asks for the change, when no person does. */
  readonly initiatingAgentId?: string;
  /** Runs right before the write; its throw refuses it. */
  readonly assertWritable?: () => void;
}

/** `leaveUsageLimit`: the agent returns to the model that it has now as soon as that one works again. */
type ModelUpdate = AgentUpdate & { readonly leaveUsageLimit?: boolean };

export interface AgentUpdates {
  /** While the agent works, another provider or account waits as its pending runtime. */
  updateAgent(change: ModelUpdate, options?: UpdateOptions): Effect.Effect<StoredAgent, AgentOperationFailed>;
  /** The same inside the caller's transaction, who then calls `followProfile`. */
  updateAgentNow(change: ModelUpdate, options?: UpdateOptions): StoredAgent;
  /** Tells the agent's sessions what has changed for them, and lets work start that waited for the change. */
  followProfile(previous: StoredAgent | null, agent: StoredAgent): void;
  /** Moves the agent to the runtime that waits for it, unless it still works. */
  applyPendingRuntime(agentId: string): void;
  setAgentHidden(change: {
    readonly agentId: string;
    readonly hidden: boolean;
  }): Effect.Effect<HiddenAgents, AgentOperationFailed>;
}

interface RuntimeChange extends RuntimeRequest {
  readonly providerAccountId?: ProviderAccountId | null;
}
const accountOf = ({ providerAccountId }: RuntimeChange): ProviderAccountId => providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT;

export const agentUpdates = ({
  agents: { store },
  conversations,
  database,
  mailbox,
  preferences,
  providers,
  turns,
}: AgentCollaborators): AgentUpdates => {
  const isAtWork = (agentId: string): boolean =>
    mailbox.hasStartedDelivery(agentId) || conversations.runtime.anyWorkingSnapshot(agentId) !== null;

  /** Undefined for the agent's own model, which may be out of reach right now. */
  const listedModel = (agent: StoredAgent, { provider, model = agent.model }: RuntimeChange): AgentModelOption | undefined => {
    const { current: models } = providers.models;
    const fitting = models.filter((option) => option.id === model && option.provider === (provider ?? option.provider));
    const listed = fitting.find((option) => option.provider === agent.provider) ?? fitting[0];
    if (listed !== undefined || (model === agent.model && (provider ?? agent.provider) === agent.provider)) return listed;
    const { message } = modelUnavailableError(model, provider ?? agent.provider, models, providers.status().providers);
    throw new AgentSettingsRefused(message);
  };

  /** Where and on what the agent runs from now on, or once it does not work any more. */
  const runtimeAfter = (agent: StoredAgent, change: RuntimeChange): Partial<AgentUpdate> => {
    const listed = listedModel(agent, change);
    const provider = change.provider ?? listed?.provider ?? agent.provider;
    const isMoved = provider !== agent.provider;
    if (isMoved && (change.provider === undefined || change.model === undefined)) {
      throw new Error('Changing provider requires an atomic provider and model selection.');
    }
    if (!isProviderId(provider)) throw new AgentSettingsRefused(sourceText('error.agent.modelUnavailable'));
    if (isMoved) providers.requireProviderOn(provider);
    const account = accountOf(change.providerAccountId === undefined && !isMoved ? agent : change);
    if (!providers.hasProviderAccount(provider, account)) {
      throw new AgentSettingsRefused(sourceText('error.provider.accountNotFound', { provider: agentProviderName(provider) }));
    }
    const runtime = {
      provider,
      model: change.model ?? agent.model,
      reasoningEffort:
        listed === undefined
          ? (change.reasoningEffort ?? agent.reasoningEffort)
          : effortOf(listed, change.reasoningEffort, agent.reasoningEffort),
    };
    const added = account === DEFAULT_PROVIDER_ACCOUNT ? null : account;
    if ((!isMoved && account === accountOf(agent)) || !isAtWork(agent.id)) {
      return { ...runtime, providerAccountId: added, pendingRuntime: null };
    }
    const unchanged = { provider: undefined, model: undefined, reasoningEffort: undefined, providerAccountId: undefined };
    return { ...unchanged, pendingRuntime: { ...runtime, ...(added !== null && { providerAccountId: added }) } };
  };

  const updateAgentNow: AgentUpdates['updateAgentNow'] = (
    { leaveUsageLimit = false, ...change },
    { initiatingAgentId, assertWritable } = {},
  ) =>
    database.transaction(() => {
      assertWritable?.();
      const agent = store.require(change.agentId);
      const { provider, model, reasoningEffort, providerAccountId } = change;
      const isRuntimeAsked = [provider, model, reasoningEffort, providerAccountId].some((part) => part !== undefined);
      const left = agent.usageLimitReturn ?? { ...modelChoiceOf(agent), reasoningEffort: agent.reasoningEffort };
      // Whoever chooses another model wants to stay there; a move away from a spent one says where to return.
      const chosenReturn = leaveUsageLimit ? left : null;
      const usageLimitReturn = isRuntimeAsked && change.usageLimitReturn === undefined ? chosenReturn : change.usageLimitReturn;
      return store.update(
        { ...change, ...(isRuntimeAsked && runtimeAfter(agent, change)), usageLimitReturn },
        { initiatingAgentId },
      );
    });

  const followProfile: AgentUpdates['followProfile'] = (previous, agent) => {
    if (previous !== null && standingProfileChanged(previous, agent, preferences.agentDefaults.get())) {
      turns.threads.markForRefresh(agent.id);
    }
    turns.drain.scheduleDrain(agent.id);
  };

  let defaults = preferences.agentDefaults.get();
  preferences.agentDefaults.subscribe((current) => {
    const previous = defaults;
    defaults = current;
    for (const agent of store.list()) {
      if (standingProfileChanged(agent, agent, current, previous)) turns.threads.markForRefresh(agent.id);
    }
  });

  return {
    updateAgentNow,
    followProfile,

    updateAgent: (change, options) =>
      sync(() => {
        const previous = store.get(change.agentId);
        const agent = updateAgentNow(change, options);
        followProfile(previous, agent);
        return agent;
      }),

    applyPendingRuntime: (agentId) => {
      const agent = store.get(agentId);
      if (!agent?.pendingRuntime || isAtWork(agentId)) return;
      const { providerAccountId = null, ...runtime } = agent.pendingRuntime;
      followProfile(agent, store.update({ agentId, ...runtime, providerAccountId, pendingRuntime: null }));
    },

    setAgentHidden: ({ agentId, hidden }) =>
      sync(() => {
        const isChanged = store.isHidden(store.require(agentId).id) !== hidden;
        if (isChanged) store.setHidden(agentId, hidden ? new Date().toISOString() : null);
        if (isChanged && !hidden) {
          conversations.sync.emitQueue(agentId);
          turns.drain.scheduleDrain(agentId);
        }
        return { agents: store.hiddenAgents() };
      }),
  };
};
