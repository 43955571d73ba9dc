/*
 * Creates agents and saves their profiles, making sure that a new one starts on a runtime whose
 * provider is on. The runtime is settled before anything is stored, the first message is queued in
 * the commit callback, and delivery is scheduled only after the save has succeeded. Creating and
 * saving share these three steps; saving also changes existing agents, whose runtime goes through
 * the agent updates instead.
 */
import type { SaveAgentProfile } from '@tevu/contracts/agent-profiles';
import type { AgentCreationRequest, PlacedAgent } from '@tevu/contracts/agent-requests';
import { Effect } from 'effect';
import type { SpaceWriteScope } from '../../spaces/ownership.ts';
import type { ResourceScope } from '../../spaces/resource-scope.ts';
import type { NewAgent } from '../roster/agent-workspaces.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';
import type { AgentUpdates } from './agent-updates.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';
import { type RuntimeRequest, startingRuntime } from './starting-runtime.ts';

type Operation<Value> = Effect.Effect<Value, AgentOperationFailed>;

/** New agents begin with a model that is there. One that is made is whole: its folder, its place and its first message. */
export interface AgentCreation {
  createAgent(request: AgentCreationRequest, scope: ResourceScope): Operation<StoredAgent>;
  /** For whoever has looked the model up already, or leaves it to the application. */
  createAgentProfile(agent: NewAgent, space: SpaceWriteScope): Operation<StoredAgent>;
  /** A new agent, or the new profile of one, with its place in the sidebar. The same operation id saves once. */
  saveProfile(request: SaveAgentProfile, scope: ResourceScope): Operation<PlacedAgent>;
}

export const agentCreation = (
  { agents, conversations, layouts, mailbox, preferredRuntime, providers, turns }: AgentCollaborators,
  updates: AgentUpdates,
): AgentCreation => {
  const { profiles, workspaces } = agents;

  // Turns a wish, which may leave parts open, into a full runtime from the preferred one, the
  // current models and the provider statuses. The result of requireProviderOn is not used: it can
  // refuse only by throwing, which ends the operation before anything is stored.
  const chosenRuntime = Effect.fnUntraced(function* (request: RuntimeRequest) {
    const preferred = yield* preferredRuntime;
    return yield* sync(() => {
      const statuses = providers.status().providers ?? [];
      const runtime = startingRuntime(request, preferred, { models: providers.models.current, statuses });
      providers.requireProviderOn(runtime.provider);
      return runtime;
    });
  });

  /** Stored together with the agent, which then knows what it is for. */
  const firstMessage = (text: string) => (agent: StoredAgent) => {
    // A blank text, including one of spaces only, means that there is no first message.
    if (text.trim() === '') return;
    mailbox.enqueueNow({ sender: { kind: 'user' }, recipientAgentIds: [agent.id], text, setup: true });
  };
  // Call this after the commit, when the mail is stored. Without unfinished mail it does nothing,
  // so a new agent without a message stays idle.
  const begin = (agentId: string): void => {
    if (!mailbox.hasUnfinishedDelivery(agentId)) return;
    conversations.sync.emitQueue(agentId);
    turns.drain.scheduleDrain(agentId);
  };

  const create = Effect.fnUntraced(function* (agent: NewAgent, space: SpaceWriteScope, message = '') {
    const { provider, model, reasoningEffort } = agent;
    const runtime = yield* chosenRuntime({ provider, model, reasoningEffort });
    // The settled runtime is spread last and so replaces the wish in `agent`.
    const created = yield* rewrap(workspaces.create({ ...agent, ...runtime }, { space, atCommit: firstMessage(message) }));
    begin(created.id);
    return created;
  });

  return {
    // The message is split off here so that it does not travel on as a field of the agent.
    createAgent: ({ initialMessage, ...agent }, { writeScope }) => create(agent, writeScope, initialMessage),
    createAgentProfile: (agent, space) => create(agent, space),

    saveProfile: Effect.fn('AgentService.saveProfile')(function* (request, scope) {
      const { agentId, draft, initialMessage = '', operationId, provider, model, reasoningEffort } = request;
      const save = { operationId, draft, agentId, layouts: layouts.forScope(scope) };
      const wish = { provider, model, reasoningEffort };
      // A repeated operation id counts as not new even without an agentId. The first save with id
      // "a" chooses a runtime; a second one with "a" finds the saved entry and chooses none.
      const isNew = agentId === undefined && profiles.saved(operationId) === null;
      const runtime = isNew ? yield* chosenRuntime(wish) : undefined;
      const { agent, layout, previous } = yield* rewrap(
        profiles.save(
          { ...save, runtime },
          {
            space: scope.writeScope,
            atCommit: (saved) => {
              // Changes the model in the same commit as the profile. If all three fields of the
              // wish are undefined, the runtime stays as it is; if the agent is at work, a new
              // provider waits as its pending runtime.
              if (!isNew) updates.updateAgentNow({ agentId: saved.id, ...wish });
              firstMessage(initialMessage)(saved);
            },
          },
        ),
      );
      // updateAgentNow leaves this call to its caller. It comes after the save, so that sessions
      // are refreshed and work is scheduled against stored data.
      updates.followProfile(previous, agent);
      begin(agent.id);
      return { agent, layout };
    }),
  };
};
