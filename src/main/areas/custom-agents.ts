import { join } from 'node:path';
import { defaultProviderModel } from '@tevu/contracts/agent-providers';
import { DEFAULT_PROVIDER_ACCOUNT } from '@tevu/contracts/agents';
import type { CustomAgentRestart } from '@tevu/contracts/custom-agents';
import { customAgentIdOfModel } from '@tevu/contracts/custom-models';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { redactText } from '../../backend/core/logger.ts';
import { resolveAgentCommand } from '../../backend/providers/custom/agent-command.ts';
import { type CustomAgentFailure, CustomAgentStore } from '../../backend/providers/custom/custom-agent-store.ts';
import type { Application, Builders } from '../application.ts';

const createStore = ({ folders, secrets, services }: Application): CustomAgentStore => {
  const store = new CustomAgentStore({
    path: join(folders.userData, 'preferences', 'custom-agents.json'),
    cipher: secrets('error.provider.noSecureStorage'),
    resolve: async (command) => {
      const launchPath = (await Effect.runPromise(services.providers.launchPaths.cliLaunchPath())) ?? process.env.PATH ?? '';
      return resolveAgentCommand(command, { launchPath });
    },
  });
  return store;
};

declare module '../application.ts' {
  interface Services {
    readonly customAgents: CustomAgentStore;
  }
}

export const builders = { customAgents: createStore } satisfies Builders;

/** A program's agents go on with the application's own default when the program is removed. */
const moveAgentsFrom = ({ services }: Application, id: string): void => {
  const model = defaultProviderModel('codex');
  if (model === null) return;
  for (const agent of services.agents.store.list()) {
    if (agent.provider !== 'acp' || customAgentIdOfModel(agent.model) !== id) continue;
    const change = { agentId: agent.id, provider: 'codex' as const, model, providerAccountId: DEFAULT_PROVIDER_ACCOUNT };
    services.agentService.updateAgentNow(change);
  }
};

export const register = (application: Application): void => {
  const { door, folders, services } = application;
  /** Programs that work now get the change when they are done. */
  const afterChange = (change: Effect.Effect<void, CustomAgentFailure>): Effect.Effect<CustomAgentRestart, unknown> =>
    Effect.andThen(change, () => {
      const isBusy = services.turns.isProviderBusy('acp');
      return Effect.as(services.providers.runtime.administration.restartProvider('acp'), isBusy ? 'waiting' : 'restarted');
    });
  let check: Promise<unknown> = Promise.resolve();
  services.agentSteps.open.push(services.customAgents.load);
  door.register('customAgents', {
    list: () => services.customAgents.list(),
    // TODO(provider-accounts): what the programs answer to their usage prompts.
    usage: () => [],
    save: (input) => afterChange(services.customAgents.save({ ...input, name: input.name.trim() })),
    delete: ({ id }) =>
      afterChange(Effect.tap(services.customAgents.remove(id), () => Effect.sync(() => moveAgentsFrom(application, id)))),
    check: async ({ args, command, env, savedAgentId = null }) => {
      const run = async () => {
        const { checkCustomAgent } = await import('../../backend/providers/custom/custom-agent-check.ts');
        const launchPath = (await runCauseEffect(services.providers.launchPaths.cliLaunchPath())) ?? process.env.PATH ?? '';
        const executable = await resolveAgentCommand(command, { launchPath });
        if (executable === null) throw new Error(sourceText('error.provider.customAgentNotFound', { command }));
        const values = services.customAgents.checkEnv(env, savedAgentId);
        return checkCustomAgent({
          ...{ executable, args, folder: folders.userData, processes: services.providers.processes },
          environment: { PATH: launchPath, ...values },
          redact: (text) =>
            redactText(Object.values(values).reduce((clean, value) => clean.replaceAll(value || '\0', '[redacted]'), text)),
        });
      };
      // One program at a time.
      const result = check.then(run, run);
      check = result.catch(() => {});
      return result;
    },
  });
};
