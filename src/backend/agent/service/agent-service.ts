import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import { ProfileClients } from '../roster/settings/profile-clients.ts';
import { type AgentCreation, agentCreation } from './agent-creation.ts';
import { type AgentDuplication, agentDuplication } from './agent-duplication.ts';
import { type AgentRemoval, agentRemoval } from './agent-removal.ts';
import { type AgentUpdates, agentUpdates } from './agent-updates.ts';
import { type Answers, answers } from './answers.ts';
import { type Chats, chats } from './chats.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type FailedTurns, failedTurns } from './failed-turns.ts';
import { type Interruption, interruption } from './interruption.ts';
import { type Life, life } from './life.ts';
import { type MessageSending, messageSending } from './message-sending.ts';
import { type ProfileDrafting, profileDrafting } from './profile-drafting.ts';
import { type QueueCommands, queueCommands } from './queue-commands.ts';
import { type SideQuestions, sideQuestions } from './side-questions.ts';
import { type TaskCommands, taskCommands } from './task-commands.ts';
import { type UsageLimitMoves, usageLimitMoves } from './usage-limit-moves.ts';
import { type Views, views } from './views.ts';

/**
 * The one door to agents: pages, team members, agents themselves and other services ask here for whatever concerns them.
 *
 * Each part of it is a module of this folder over the same collaborators, which own all state. An operation checks that what is
 * asked can be done now; whether the asker may ask for it is the business of the caller, who hands in a guard for the moment of
 * the write.
 */
export interface AgentService
  extends Views,
    AgentCreation,
    AgentDuplication,
    ProfileDrafting,
    AgentUpdates,
    AgentRemoval,
    MessageSending,
    QueueCommands,
    Interruption,
    Answers,
    Chats,
    SideQuestions,
    TaskCommands,
    FailedTurns,
    UsageLimitMoves,
    Life {}

export const createAgentService = (collaborators: AgentCollaborators): AgentService => {
  const updates = agentUpdates(collaborators);
  const generations = new ProfileClients<AgentProviderClient>();
  const { currentFailures, restoreFailures, ...failures } = failedTurns(collaborators, () => overview.publishRuntimeSnapshot());
  const ending = interruption(collaborators);
  const sending = messageSending(collaborators, failures);
  const overview = views(collaborators, currentFailures);
  collaborators.events.subscribe((event) => {
    if (event.type === 'turn-completed') updates.applyPendingRuntime(event.agentId);
  });
  return {
    ...failures,
    ...overview,
    ...agentCreation(collaborators, updates),
    ...agentDuplication(collaborators),
    ...profileDrafting(collaborators, generations),
    ...updates,
    ...agentRemoval(collaborators),
    ...sending,
    ...queueCommands(collaborators),
    ...ending,
    ...answers(collaborators),
    ...chats(collaborators),
    ...sideQuestions(collaborators, generations),
    ...taskCommands(collaborators, ending, sending),
    ...usageLimitMoves(collaborators, updates),
    ...life(collaborators, updates, restoreFailures),
  };
};
