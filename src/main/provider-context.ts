/** What agent programs are given of the application: its tools, its folders and the keys that a person saved. */
import { randomUUID } from 'node:crypto';
import { mkdirSync, rmSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { Effect } from 'effect';
import { type MemoryContext, memoryContextUpdate } from '../backend/agent/prompts/memory-context.ts';
import { isTurnContextBlock, type SectionTeammates, sectionTeammatesUpdate } from '../backend/agent/prompts/section-teammates.ts';
import { closedPlaces } from '../backend/providers/clients/closed-places.ts';
import type { ProviderClientContext } from '../backend/providers/clients/drivers/driver.ts';
import { serverReadsFor } from '../backend/providers/clients/server-reads.ts';
import { confineSpawnTarget } from '../backend/providers/confinement/confine-spawn-target.ts';
import { statePathsOf } from '../backend/providers/confinement/state-paths.ts';
import { assertWindowsScriptArgs, resolveAgentCommand } from '../backend/providers/custom/agent-command.ts';
import { type Application, isServer } from './application.ts';

const emptyFolder = (path: string): string => {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  return path;
};

export const providerClientContext = (
  application: Application,
): Omit<ProviderClientContext, 'processes' | 'accountEnvironment'> => {
  const { folders, services } = application;
  const { userData } = folders;
  // Files of the last run hold tokens that nobody takes any more.
  const privateFolder = join(userData, 'program-files');
  rmSync(privateFolder, { recursive: true, force: true });
  let launchPath: string | null = null;
  const readLaunchPath = async (): Promise<string> => {
    launchPath = (await Effect.runPromise(services.providers.launchPaths.cliLaunchPath())) ?? process.env.PATH ?? '';
    return launchPath;
  };
  return {
    agentEnvironment: () => ({}), // TODO(github): the sign-in to GitHub.
    closedPlaces: () => closedPlaces(userData),
    serverReads: () => {
      if (!isServer(application)) return null;
      const { runtimeFolder: runtimeDirectory = join(userData, 'run') } = application.serverMode ?? {};
      const sharedRoot = services.agents.folders.shared;
      return serverReadsFor({ home: homedir(), agentHome: folders.home, userData, runtimeDirectory, sharedRoot });
    },
    toolBridge: { register: (namespaces, call) => services.toolBridge.register(namespaces, call) },
    turnContext: {
      memories: (delivered, current) => memoryContextUpdate(delivered as MemoryContext | undefined, current as MemoryContext),
      teammates: (delivered, current) =>
        sectionTeammatesUpdate(delivered as SectionTeammates | null | undefined, current as SectionTeammates | null),
      isBlock: isTurnContextBlock,
    },
    apiKey: () => null, // TODO(provider-accounts): the keys that the person saved.
    discoveryFolder: (name) => emptyFolder(join(userData, 'provider-state', 'discovery', name)),
    historyFolder: (name) => join(userData, 'provider-state', 'history', name),
    privateFile: (name) => join(emptyFolder(privateFolder), `${randomUUID()}-${name}`),
    confine: (provider, confinement) => {
      const state = statePathsOf(provider);
      if (state === null) throw new Error('Programs of this provider are not confined as a whole.');
      return (target, environment, spawn) => spawn(confineSpawnTarget(target, confinement, state), environment);
    },
    customAgents: {
      list: () => services.customAgents.configs(),
      resolve: async ({ args, command }) => {
        const executable = await resolveAgentCommand(command, { launchPath: launchPath ?? (await readLaunchPath()) });
        if (executable !== null) assertWindowsScriptArgs(executable, args);
        return executable;
      },
      launchEnvironment: () => (launchPath === null ? {} : { PATH: launchPath }),
    },
    modelEndpoints: () => [], // TODO(custom-providers): the model servers that the person added.
  };
};
