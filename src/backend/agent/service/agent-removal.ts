/*
 * Deletes an agent in a fixed order: running work is ended, other areas clean up, then mail and
 * workspace go, and last the state in memory and the preferences. A guard around all of it refuses
 * a second deletion and blocks new mail, and is lifted however the deletion ends. Failures up to
 * the workspace stop the deletion; those in the layout or the approval level are only logged.
 */
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { errorCode } from '../../core/error-code.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { AgentBusyError, type AgentOperationFailed, rewrap, sync } from './failures.ts';

const logger = createTevuLogger('agent-removal');

export interface AgentRemoval {
  /** With its chats, its mail and its files. Refused while anything runs or waits for it. */
  deleteAgent(agentId: string): Effect.Effect<void, AgentOperationFailed>;
}

export const agentRemoval = ({
  agents,
  conversations,
  layouts,
  mailbox,
  preferences,
  providers,
  steps,
  turns,
}: AgentCollaborators): AgentRemoval => {
  // Shared by all calls on this instance; an id is in it only while its deletion runs.
  const deleting = new Set<string>();

  const begin = (agentId: string) => {
    agents.store.require(agentId);
    if (deleting.has(agentId)) throw new Error(sourceText('error.agent.deletionBusy'));
    // Mail that merely waits also refuses the deletion, since it would be lost with the agent.
    const isAtWork = mailbox.hasUnfinishedDelivery(agentId) || conversations.runtime.anyWorkingSnapshot(agentId) !== null;
    if (isAtWork) throw new AgentBusyError(sourceText('error.agent.stopBeforeDelete'));
    deleting.add(agentId);
    const admitMail = mailbox.gate.block(agentId);
    // Runs after a failure too; otherwise the agent could neither be deleted again nor receive
    // mail.
    return () => {
      deleting.delete(agentId);
      admitMail();
    };
  };

  /** Its programs may have something of it at work: commands in the background, and helpers that go on asking the model. */
  const endWork = Effect.fnUntraced(function* (agentId: string) {
    // Needs the stored agent, so this must run before the workspace is deleted.
    const own = providers.clientForAgent(agents.store.require(agentId));
    const sessions = yield* sync(() => conversations.sessions.agentSessions(agentId));
    for (const [provider, ofProvider] of Map.groupBy(sessions, (session) => session.provider)) {
      const threadIds = ofProvider.map(({ externalSessionId }) => externalSessionId);
      // An agent may have a client of its own beside the one for the provider. The set keeps a
      // client from being asked twice if both are the same, and the own client is asked only about
      // sessions of its own provider.
      const clients = new Set([providers.clientFor(provider), own?.provider === provider ? own : null]);
      // A client that is not running is skipped.
      for (const client of clients) if (client?.running) yield* rewrap(client.endThreads(threadIds));
    }
  });

  const remove = Effect.fnUntraced(function* (agentId: string) {
    yield* endWork(agentId);
    yield* providers.stopAgentProcess(agentId);
    // The agent goes last: what is cut off before that can be asked for again.
    for (const step of steps.removal) yield* rewrap(step(agentId));
    yield* rewrap(mailbox.deleteAgentData(agentId));
    yield* rewrap(agents.workspaces.delete(agentId));
    // Forgotten only once the stored agent is gone, so an earlier failure leaves this state in
    // place.
    conversations.runtime.forgetAgent(agentId);
    turns.forgetAgent(agentId);
    // The agent is already deleted here, so a failure becomes a warning with its error code and
    // the deletion still succeeds.
    const leftOver = (sentence: string) => (failure: unknown) => Effect.sync(() => logger.warn(sentence, errorCode(failure)));
    yield* layouts.removeAgent(agentId).pipe(Effect.catch(leftOver('A deleted agent stayed in a sidebar layout.')));
    yield* preferences.approvalAutomation
      .forget(agentId)
      .pipe(Effect.catch(leftOver('The approval level of a deleted agent is left over.')));
  });

  return {
    deleteAgent: (agentId) =>
      Effect.acquireUseRelease(
        sync(() => begin(agentId)),
        () => remove(agentId),
        (end) => Effect.sync(end),
      ).pipe(Effect.withSpan('AgentService.deleteAgent')),
  };
};
