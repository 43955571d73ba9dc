import { UsageLimits } from '../../backend/agent/usage-limits/usage-limit-gate.ts';
import type { Application, Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly usageLimits: UsageLimits;
  }
}

const create = ({ services, teardown }: Application): UsageLimits => {
  const { agentEvents, agents, providers } = services;
  const limits = new UsageLimits({
    agents: agents.store,
    usage: () => providers.runtime.usage.current,
    readUsage: providers.runtime.usage.read,
    emit: agentEvents.emit,
    changed: () => {
      services.agentService.publishRuntimeSnapshot();
      services.agentService.followUsageLimits();
    },
  });
  // A new agent, or another model, can fall under a limit that is known.
  agents.store.subscribe(() => {
    if (limits.limitedModels().length > 0) services.agentService.publishRuntimeSnapshot();
  });
  teardown.push('agents', 'the usage limits', () => limits.dispose());
  return limits;
};

export const builders = { usageLimits: create } satisfies Builders;
