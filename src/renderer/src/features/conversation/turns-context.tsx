/*
 * Holds what the agents of one server are doing and what they wait for, and offers the commands
 * that a person can give them. Agent events change single entries, while a runtime snapshot, asked
 * for at the start and after a reconnect, replaces or reconciles most of the state at once. Queues
 * are read apart from it, with a number per agent that tells late answers from fresh ones.
 * Commands go through attempt, which turns a failure into a shown error and the result into a
 * boolean.
 */
import type { DelegationTree } from '@tevu/contracts/delegation-tree';
import type { RuntimeApproval } from '@tevu/contracts/runtime-snapshot';
import { messageWithoutReference } from '@tevu/contracts/user-errors';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, createSignal, untrack } from 'solid-js';
import { tracked } from '../../analytics/tracked.ts';
import { conversationPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { useAgents } from '../workspace/agents-context.tsx';
import { useAgentEvents } from './agent-events-context.tsx';
import { agentChat } from './model/chat-target.ts';
import { isOwnThread, threadKey } from './model/keys.ts';
import { createKeyedStore } from './model/stored-record.ts';
import { appendTurnStepLine, applyTurnStep, type TurnStepLines } from './model/turn-step-lines.ts';
import { createWaitingList } from './model/waiting-list.ts';
import type { PendingApproval, PendingAttention, TurnProgress, Turns } from './turns.ts';
import { useUiErrors } from './ui-errors-context.tsx';

/**
 * The delivery states that count as unfinished when the agents halted by a stop are named.
 */
const AT_WORK = ['queued', 'starting', 'running'];
/** The agents that still work on a delivery, or on what it handed on. */
const workingOn = (tree: DelegationTree, deliveryId: string): string[] => {
  const counted = new Set([deliveryId]);
  // A parent always stands before its children.
  for (const node of tree.nodes) {
    // One pass is enough because of that order: with d1 given, d2 under d1 and d3 under d2 are
    // both counted. A child that came before its parent would be missed, and its own children with
    // it.
    if (node.parentDeliveryId !== null && counted.has(node.parentDeliveryId)) counted.add(node.deliveryId);
  }
  const working = tree.nodes.filter((node) => counted.has(node.deliveryId) && AT_WORK.includes(node.status));
  // An agent with two open deliveries is named once, so the length of the result counts agents and
  // not deliveries.
  return [...new Set(working.map(({ agentName }) => agentName))];
};

/**
 * Puts truncated on the approval only when it is truthy: a snapshot entry with truncated false
 * comes out without that key.
 */
const fromSnapshot = ({ truncated, ...approval }: RuntimeApproval): PendingApproval => ({
  ...approval,
  ...(truncated && { truncated }),
});

const turns = createSimpleContext({
  name: 'Turns',
  init: (): Turns => {
    const { t, errorMessage } = useText();
    const { appendUiError } = useUiErrors();
    const { onAgentEvent, onReconnected } = useAgentEvents();
    const { agentList, agentOf, analyticsAgentProperties } = useAgents();
    // Read once, so all calls made here keep to the same server. An active server must exist when
    // the context is created, since the ! merely silences the type.
    const serverId = useServers().activeServerId()!;
    const isCurrent = createScopeGuard();
    const port = () => conversationPort().agent;

    const activeTurns = createKeyedStore<string>();
    const turnProgress = createKeyedStore<TurnProgress>();
    const queues = createKeyedStore<NonNullable<Turns['queues'][string]>>();
    const failedTurns = createKeyedStore<string>();
    const usageLimits = createKeyedStore<{ readonly resetsAt: number | null }>();
    const backgroundWork = createKeyedStore<NonNullable<Turns['backgroundWork'][string]>>();
    const contextStates = createKeyedStore<NonNullable<Turns['contextStates'][string]>>();
    const nextStepSuggestions = createKeyedStore<{ readonly turnId: string; readonly text: string }>();
    const stepLines = createKeyedStore<NonNullable<Turns['stepLines'][string]>>();
    const prompts = createWaitingList<PendingAttention>();
    const approvals = createWaitingList<PendingApproval>();
    const geolocationRequests = createWaitingList<Turns['geolocationRequests'][number]>();
    const [usageLimitedModels, setUsageLimitedModels] = createSignal<Turns['usageLimitedModels']>([]);
    const [delegationApprovals, setDelegationApprovals] = createSignal<Turns['delegationApprovals']>([]);

    // Turns.

    /** By agent. A page or snapshot from before the end must not bring the turn back. */
    const lastEnded = new Map<string, string>();
    // Turns, progress and failures are stored by agent alone, so events of an agent's other
    // threads must be kept out of them. The untrack keeps a caller's effect from depending on the
    // agents.
    const isOwnChat = (agentId: string, threadId: string): boolean => untrack(() => isOwnThread(agentOf(agentId), threadId));
    const noteActiveTurn = (agentId: string, turnId: string | null): void => {
      // With t1 as the last ended turn, a late call with t1 gives undefined and the agent stays
      // idle, while t2 becomes active.
      const active = turnId !== null && turnId !== lastEnded.get(agentId) ? turnId : undefined;
      activeTurns.set(agentId, active);
      // Progress belongs to one turn: a detail of t1 goes as soon as t2 is active or no turn is.
      // Progress that already names the active turn is kept, so noting the same turn twice loses
      // nothing.
      if (untrack(() => turnProgress.values[agentId])?.turnId !== active) turnProgress.set(agentId, undefined);
    };
    onAgentEvent('turn-started', ({ agentId, threadId, turnId }) => {
      if (!isOwnChat(agentId, threadId)) return;
      noteActiveTurn(agentId, turnId);
      // A new turn takes away the mark of an earlier failure.
      failedTurns.set(agentId, undefined);
    });
    onAgentEvent('turn-completed', ({ agentId, threadId, turnId, status }) => {
      if (!isOwnChat(agentId, threadId)) return;
      lastEnded.set(agentId, turnId);
      // The end of t1 can arrive when t2 has already begun. Then t2 stays active, and just
      // lastEnded and, on failure, the failed mark record t1.
      if (untrack(() => activeTurns.values[agentId]) === turnId) noteActiveTurn(agentId, null);
      if (status === 'failed') failedTurns.set(agentId, turnId);
    });

    let lines: TurnStepLines = new Map();
    onAgentEvent('turn-progress', ({ agentId, threadId, turnId, detail, step }) => {
      // Lines are kept for the turns of all threads, by turn id. A structured step is applied to
      // them, and an event without one adds its detail as a line.
      lines = step ? applyTurnStep(lines, turnId, step) : appendTurnStepLine(lines, turnId, detail);
      stepLines.replace(lines);
      // The short progress text is narrower than the lines: it needs words and the agent's own
      // chat.
      if (detail.trim() !== '' && isOwnChat(agentId, threadId)) turnProgress.set(agentId, { turnId, detail });
    });

    // Messages that wait.

    const queueReads = new Map<string, number>();
    onAgentEvent('queue-changed', ({ snapshot }) => {
      // Raising the number makes a read that is still under way stale, so its older list cannot
      // overwrite this snapshot.
      queueReads.set(snapshot.agentId, (queueReads.get(snapshot.agentId) ?? 0) + 1);
      queues.set(snapshot.agentId, snapshot);
    });
    // A delivery that is starting but has no turn yet. stopActiveTurn needs its id, because there
    // is no turn to interrupt at that point.
    const startingMessage = (agentId: string): string | undefined =>
      queues.values[agentId]?.deliveries.find(({ status, turnId }) => status === 'starting' && turnId === null)?.id;
    /** One change for all of them: every row of the sidebar follows the queues. */
    const loadQueues = async (agentIds: readonly string[]): Promise<void> => {
      const reads = agentIds.map(async (agentId) => {
        // The number is taken before the request goes out. If this read takes 1 and a
        // queue-changed event makes it 2, the answer finds 2 instead of 1 and is dropped.
        const read = (queueReads.get(agentId) ?? 0) + 1;
        queueReads.set(agentId, read);
        const queue = await port()
          .listQueue(agentId, serverId)
          .catch(() => null);
        // A failed read gives an empty list, so the other agents' queues still get in and the
        // agent keeps what it had.
        return queue && queueReads.get(agentId) === read ? [[agentId, queue] as const] : [];
      });
      const read = (await Promise.all(reads)).flat();
      if (!isCurrent() || read.length === 0) return;
      // The queues held now go in along with the ones just read, since the call may have covered a
      // few agents only. This runs after an await, so the effect that called it does not come to
      // depend on the queues.
      queues.replace([...Object.entries(queues.values).flatMap(([id, queue]) => (queue ? [[id, queue] as const] : [])), ...read]);
    };
    createEffect(() => {
      // queueReads is a plain Map, so the effect runs again when the agent list changes, not when
      // a read starts. Agents that were asked before, or whose queue came by event, are skipped; a
      // failed read is tried again on reconnect.
      const unread = agentList().flatMap(({ id }) => (queueReads.has(id) ? [] : [id]));
      if (unread.length > 0) void loadQueues(unread);
    });

    // What waits for a person.

    onAgentEvent('prompt', (prompt) => prompts.put(prompt));
    onAgentEvent('approval', ({ approval }) => approvals.put(approval));
    onAgentEvent('agent-input-resolved', ({ kind, requestId }) => (kind === 'prompt' ? prompts : approvals).remove(requestId));
    // A takeover waits in the same list as the prompts, told apart by its type. Its fields are
    // spread so that agentId and requestId can be found as on a prompt, and the whole request
    // stays beside them.
    onAgentEvent('browser-takeover-requested', ({ request }) => prompts.put({ ...request, type: 'browser-takeover', request }));
    onAgentEvent('browser-takeover-resolved', ({ requestId }) => prompts.remove(requestId));
    onAgentEvent('geolocation-requested', ({ request }) => geolocationRequests.put(request));
    onAgentEvent('geolocation-resolved', ({ requestId }) => geolocationRequests.remove(requestId));

    onAgentEvent('error', ({ agentId, message, provider, model }) => {
      // The host has made the words of agent programs fit to be read.
      const words = messageWithoutReference(message).trim() || t('composer.error.failed');
      // An error that names no agent has no chat to stand in, so it becomes a toast.
      if (agentId === undefined) toast.error(errorMessage(message, words));
      else appendUiError(agentChat(serverId, agentId), message, words, provider ? { provider, model } : null);
    });

    // Everything at once.

    onAgentEvent('usage-limit-reached', ({ agentId, resetsAt }) => usageLimits.set(agentId, { resetsAt }));
    // Stored by agent and thread, so an agent's other threads have entries too. An empty list
    // becomes undefined, so a reader can test for the entry alone.
    onAgentEvent('background-work-changed', ({ agentId, threadId, items }) =>
      backgroundWork.set(threadKey(agentId, threadId), items.length > 0 ? items : undefined),
    );
    onAgentEvent('runtime-snapshot', ({ snapshot }) => {
      const running = new Map(snapshot.activeTurns.map(({ agentId, turnId }) => [agentId, turnId]));
      activeTurns.replace(running);
      const progress = untrack(() => Object.entries(turnProgress.values));
      // Progress survives just where the snapshot names the same turn as running: a detail of t1
      // is dropped if the agent is now on t2 or idle.
      turnProgress.replace(
        progress.flatMap(([agentId, one]) => (one && running.get(agentId) === one.turnId ? [[agentId, one] as const] : [])),
      );
      failedTurns.replace(snapshot.failedTurns.map(({ agentId, turnId }) => [agentId, turnId]));
      // The states of agents and of further threads go into one store under the same kind of key.
      // Either list may be absent.
      const contexts = [...(snapshot.contextStates ?? []), ...(snapshot.threadContextStates ?? [])];
      contextStates.replace(contexts.map((state) => [threadKey(state.agentId, state.threadId), state]));
      usageLimits.replace((snapshot.usageLimits ?? []).map(({ agentId, resetsAt }) => [agentId, { resetsAt }]));
      setUsageLimitedModels(snapshot.usageLimitedModels ?? []);
      const { attentionComplete, pendingPrompts, pendingBrowserTakeovers, pendingApprovals } = snapshot;
      const waiting: PendingAttention[] = [
        ...pendingPrompts.map((prompt) => ({ ...prompt, type: 'prompt' as const })),
        ...pendingBrowserTakeovers.map((request) => ({ ...request, type: 'browser-takeover' as const, request })),
      ];
      prompts.reconcile(waiting, attentionComplete);
      approvals.reconcile(pendingApprovals.map(fromSnapshot), attentionComplete);
      setDelegationApprovals(snapshot.pendingDelegationApprovals ?? []);
      // A snapshot without this list leaves the entries that the events have set.
      if (snapshot.backgroundWork) {
        backgroundWork.replace(snapshot.backgroundWork.map((work) => [threadKey(work.agentId, work.threadId), work.items]));
      }
    });
    const readAll = (): void => {
      // Whoever cannot be asked now tells it by itself once it is back.
      port()
        .requestRuntimeSnapshot(serverId)
        .catch(() => {});
    };
    // The answer of the request is not used: the state arrives as a runtime-snapshot event, so the
    // handler above has to be registered first.
    readAll();
    onReconnected(() => {
      readAll();
      void loadQueues(agentList().map(({ id }) => id));
    });

    // Suggestions.

    /** Chats whose suggestion the person has sent away. */
    const dismissed = new Set<string>();
    onAgentEvent('next-step-suggestion', ({ agentId, threadId, turnId, text }) => {
      const key = threadKey(agentId, threadId);
      // Once a chat is in dismissed, new suggestions for it are dropped as long as this context
      // lives.
      if (text !== null) nextStepSuggestions.set(key, dismissed.has(key) ? undefined : { turnId, text });
      else if (untrack(() => nextStepSuggestions.values[key])?.turnId === turnId) nextStepSuggestions.set(key, undefined);
    });

    // Commands.

    interface Command {
      readonly agentId: string;
      readonly failure: 'answer' | 'approval' | 'cancel' | 'edit' | 'reorder' | 'steer' | 'stop';
      readonly onError?: ((failure: unknown) => void) | undefined;
      /** The action to tell, for what a person does to the queue; or the request that they answer. */
      readonly told?: 'cancel' | 'steer' | 'edit' | 'reorder' | 'interrupt' | 'prompt' | 'approval';
      readonly decision?: string;
    }
    // Wraps the work in analytics if the command names an action. Answers and queue actions go out
    // as different events, and a failed steer, for one, is reported with the code steer_failed.
    const tell = ({ agentId, told, decision }: Command, work: Promise<unknown>): Promise<unknown> => {
      if (told === undefined) return work;
      const isAnswer = told === 'prompt' || told === 'approval';
      return tracked(work, {
        event: isAnswer ? 'agent_input_action' : 'queue_action',
        properties: { action: told, decision, ...analyticsAgentProperties(agentId) },
        failureCode: isAnswer ? 'response_failed' : `${told}_failed`,
      });
    };
    // Resolves to true when the request resolves, whatever value it brings, and to false when it
    // fails. The request comes as a function, so an error thrown while it is being made is caught
    // here too.
    const attempt = async (command: Command, request: () => Promise<unknown>): Promise<boolean> => {
      const { agentId, failure: kind, onError } = command;
      try {
        await tell(command, request());
        return true;
      } catch (failure) {
        // A given onError takes the place of the error in the chat, so a caller that passes one
        // must show the failure itself if it should be seen.
        if (onError) onError(failure);
        else appendUiError(agentChat(serverId, agentId), failure, t(`app.errorStatus.${kind}`));
        return false;
      }
    };
    // Gives an empty list when the turn has no delivery in the queue or the tree cannot be read,
    // so a stop does not fail for want of names.
    const whoIsStopped = async (agentId: string, turnId: string): Promise<string[]> => {
      const delivery = queues.values[agentId]?.deliveries.find((one) => one.turnId === turnId);
      if (!delivery) return [];
      const tree = await port()
        .getDelegationTree({ deliveryId: delivery.id }, serverId)
        .catch(() => null);
      return tree ? workingOn(tree, delivery.id) : [];
    };

    return {
      activeTurns: activeTurns.values,
      startingMessage,
      turnProgress: turnProgress.values,
      queues: queues.values,
      failedTurns: failedTurns.values,
      usageLimits: usageLimits.values,
      backgroundWork: backgroundWork.values,
      contextStates: contextStates.values,
      nextStepSuggestions: nextStepSuggestions.values,
      stepLines: stepLines.values,
      // A getter reads the signal at each access, so whoever uses it follows later changes. A
      // plain property would keep the value from the moment of creation.
      get usageLimitedModels() {
        return usageLimitedModels();
      },
      get pendingPrompts() {
        return prompts.items();
      },
      get approvals() {
        return approvals.items();
      },
      get delegationApprovals() {
        return delegationApprovals();
      },
      get geolocationRequests() {
        return geolocationRequests.items();
      },
      promptOf: (agentId, threadId) =>
        prompts.items().find((item) => item.agentId === agentId && item.threadId === threadId) ?? null,
      approvalOf: (agentId, threadId) =>
        approvals.items().find((item) => item.agentId === agentId && item.threadId === threadId) ?? null,
      // Counts prompts, takeovers, approvals and delegation approvals of the agent, over all its
      // threads.
      needsYou: (agentId) =>
        [...prompts.items(), ...approvals.items(), ...delegationApprovals()].filter((item) => item.agentId === agentId).length,

      answerPrompt: async ({ agentId, requestId }, answers, { onError } = {}) => {
        // Marked before the request goes out, so the prompt counts as submitted while the host is
        // being asked. A failure takes the mark off again; after success the prompt stays until
        // its resolved event removes it.
        prompts.change(requestId, { submitted: true });
        const isTaken = await attempt({ agentId, failure: 'answer', onError, told: 'prompt' }, () =>
          port().respondToPrompt({ requestId, answers }, serverId),
        );
        if (!isTaken) prompts.change(requestId, { submitted: undefined });
        return isTaken;
      },
      snoozeQuestionAutoPick: ({ agentId, requestId }) =>
        attempt({ agentId, failure: 'answer' }, () => port().snoozeQuestionAutoPick({ requestId }, serverId)),
      respondToApproval: async ({ agentId, requestId }, decision, { onError } = {}) => {
        const isTaken = await attempt({ agentId, failure: 'approval', onError, told: 'approval', decision }, () =>
          port().respondToApproval({ requestId, decision }, serverId),
        );
        // Removed as soon as the host has taken the decision, without waiting for the resolved
        // event. After a failure it stays and can be answered again.
        if (isTaken) approvals.remove(requestId);
        return isTaken;
      },
      readWholeApproval: ({ agentId, requestId }, { onError } = {}) =>
        attempt({ agentId, failure: 'approval', onError }, async () => {
          const whole = await port().readApproval({ requestId }, serverId);
          // The full approval is laid over the shortened one, and truncated is cleared by hand
          // because the spread may not carry it. No result means that the host no longer has the
          // approval, so it goes from the list.
          if (whole) approvals.change(requestId, { ...whole, truncated: undefined });
          else approvals.remove(requestId);
        }),

      cancelQueuedMessage: (agentId, deliveryId) =>
        attempt({ agentId, failure: 'cancel', told: 'cancel' }, () =>
          port().cancelQueuedMessage({ agentId, deliveryId }, serverId),
        ),
      steerQueuedMessage: async (agentId, deliveryId) => {
        // The turn is fixed before the request and sent with it, so the message is meant for the
        // turn that the person saw and not for one that began meanwhile.
        const expectedTurnId = activeTurns.values[agentId];
        if (expectedTurnId === undefined) return false;
        // The message then waits for the next turn, which is nobody's fault.
        const onError = (failure: unknown): void => {
          // The failure is shown if that turn is still active. If t1 has ended by now, the result
          // is still false but no error appears.
          if (activeTurns.values[agentId] === expectedTurnId) {
            appendUiError(agentChat(serverId, agentId), failure, t('app.errorStatus.steer'));
          }
        };
        return await attempt({ agentId, failure: 'steer', onError, told: 'steer' }, () =>
          port().steerQueuedMessage({ agentId, deliveryId, expectedTurnId }, serverId),
        );
      },
      updateQueuedMessage: (change) =>
        attempt({ agentId: change.agentId, failure: 'edit', told: 'edit' }, () => port().updateQueuedMessage(change, serverId)),
      reorderQueue: (agentId, deliveryIds) =>
        attempt({ agentId, failure: 'reorder', told: 'reorder' }, () =>
          port().reorderQueue({ agentId, deliveryIds: [...deliveryIds] }, serverId),
        ),
      stopActiveTurn: async (agentId) => {
        const turnId = activeTurns.values[agentId];
        const deliveryId = startingMessage(agentId);
        // Without a turn, a message that is just starting can still be stopped through its
        // delivery. With neither there is nothing to stop, and the result is false.
        if (turnId === undefined) {
          if (deliveryId === undefined) return false;
          return await attempt({ agentId, failure: 'stop' }, () => port().stopDelegation({ deliveryId }, serverId));
        }
        // Asked before the stop ends them.
        const stopped = whoIsStopped(agentId, turnId);
        // The read of the names is already under way here but not awaited, so a slow answer does
        // not hold up the stop.
        const isTaken = await attempt({ agentId, failure: 'stop', told: 'interrupt' }, () =>
          port().interrupt({ agentId, turnId }, serverId),
        );
        const names = await stopped;
        // The stopped agent is normally among the names itself, so a single name tells nothing
        // new. The toast appears from two names on.
        if (isTaken && names.length > 1) toast.success(t('chat.delegation.stopped.toast', { names: names.join(', ') }));
        return isTaken;
      },
      stopTurn: (agentId, turnId) => attempt({ agentId, failure: 'stop' }, () => port().interrupt({ agentId, turnId }, serverId)),
      acknowledgeFailedTurn: (agentId) => {
        const turnId = untrack(() => failedTurns.values[agentId]);
        if (turnId === undefined) return;
        // The mark goes at once, and a failure to tell the host is passed over. A later snapshot
        // that still lists the turn brings the mark back.
        failedTurns.set(agentId, undefined);
        port()
          .acknowledgeFailedTurn({ agentId, turnId }, serverId)
          .catch(() => {});
      },
      dismissNextStepSuggestion: (agentId, threadId) => {
        const key = threadKey(agentId, threadId);
        dismissed.add(key);
        nextStepSuggestions.set(key, undefined);
      },

      noteActiveTurn,
      // Adds the questions to a prompt that is already waiting, found by its request id.
      noteQuestions: (requestId, questions) => prompts.change(requestId, { questions }),
    };
  },
});
export const TurnsProvider = turns.provider;
export const useTurns = turns.use;
