import { Effect } from 'effect';
import { AgentTasks } from '../../backend/agent/tasks/agent-tasks.ts';
import { AgentThreadStore } from '../../backend/agent/tasks/agent-thread-store.ts';
import { taskTools } from '../../backend/agent/tools/task-tools.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { Application, Builders } from '../application.ts';

const logger = createTevuLogger('tasks');

declare module '../application.ts' {
  interface Services {
    readonly agentThreads: AgentThreadStore;
    readonly tasks: AgentTasks;
  }
}

const create = ({ services }: Application): AgentTasks => {
  const { agentEvents, agents, agentThreads, conversations, mailbox } = services;
  const tasks = new AgentTasks({
    store: agentThreads,
    mailbox,
    runtime: conversations.runtime,
    agent: (agentId) => agents.store.get(agentId),
    emit: agentEvents.emit,
    holdReason: (lane) => services.turns.drain.holdReason(lane),
    answered: (turn) =>
      void runCauseEffect(services.generatedAttachments.attachAnswerFiles(turn)).catch((failure) =>
        logger.warn('The files that an answer names could not be attached.', failure),
      ),
    resultQueued: (agentId, { deliveries }) => {
      conversations.sync.emitQueue(agentId);
      for (const { id } of deliveries) services.agentService.steerAgentMessage(agentId, id);
    },
  });
  agentEvents.takeWith((event) => tasks.takes(event));
  return tasks;
};

export const builders = {
  agentThreads: ({ services }) => new AgentThreadStore(services.database),
  tasks: create,
} satisfies Builders;

export const register = ({ services }: Application): void => {
  const { agents, agentService, agentThreads, mailbox, tasks, tools, turns } = services;
  tools.add(
    taskTools({
      tasks,
      store: agentThreads,
      mailbox,
      ownThreadId: (agentId) => agents.store.get(agentId)?.threadId ?? null,
      queued: (agentId) => turns.drain.scheduleDrain(agentId),
      stop: (task) => Effect.suspend(() => agentService.stopTask(task, 'agent')),
      close: (task) => Effect.suspend(() => agentService.closeTask(task, 'agent')),
    }),
  );
};
