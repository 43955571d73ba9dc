/** pi, and the providers that have no program of their own: with a saved key, pi reaches their models. */
import { mkdirSync, writeFileSync } from 'node:fs';
import type { ProviderId } from '@tevu/contracts/agents';
import { spawnChild } from '../../../core/processes/child-process.ts';
import { piAgentDirectory, piStatePaths } from '../../confinement/state-paths.ts';
import { cliPathEnvironment } from '../login-shell.ts';
import { PiAgentClient, type PiClientOptions } from '../pi/pi-client.ts';
import type { LocatedProgram } from '../program-detection.ts';
import type { Confinement, ProviderClientContext, ProviderDriver } from './driver.ts';

/** The variable in which pi looks for the key of a provider. */
const KEY_VARIABLES: Readonly<Partial<Record<ProviderId, string>>> = {
  inception: 'INCEPTION_API_KEY',
  deepseek: 'DEEPSEEK_API_KEY',
  openrouter: 'OPENROUTER_API_KEY',
};

/** A confined process may write these, so they must be there. */
const prepareState = (): void => {
  const { writable } = piStatePaths();
  mkdirSync(piAgentDirectory(), { recursive: true, mode: 0o700 });
  for (const path of writable.filter((one) => !one.includes('auth.json'))) mkdirSync(path, { recursive: true, mode: 0o700 });
  try {
    writeFileSync(`${piAgentDirectory()}/auth.json`, '{}', { flag: 'wx', mode: 0o600 });
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== 'EEXIST') throw failure;
  }
};

export const piClient = (
  provider: ProviderId,
  program: LocatedProgram,
  requestTimeoutMs: number,
  context: ProviderClientContext,
  { confinement, isProfile }: { readonly confinement?: Confinement | undefined; readonly isProfile: boolean },
): PiAgentClient => {
  const variable = KEY_VARIABLES[provider];
  const spawn: PiClientOptions['spawn'] = (target, options) => {
    if (!confinement) return spawnChild(target, options);
    prepareState();
    const start = context.confine(provider, confinement);
    return start(target, options.env, (confined, env) => spawnChild(confined, { ...options, env }));
  };
  return new PiAgentClient({
    ...{ provider, requestTimeoutMs, spawn, executable: program.executable, processes: context.processes },
    environment: () => {
      const key = variable === undefined ? null : context.apiKey(provider);
      const own = { ...cliPathEnvironment(program), ...context.accountEnvironment, ...(variable && key && { [variable]: key }) };
      return { ...own, ...context.agentEnvironment({ ...process.env, ...own }) };
    },
    toolBridge: isProfile ? null : context.toolBridge,
    stateFolder: () => context.privateFile('pi'),
    discoveryFolder: () => context.discoveryFolder(provider),
    agentFolder: piAgentDirectory,
    keyProvider: variable === undefined ? null : { name: provider, hasKey: () => context.apiKey(provider) !== null },
    isConfined: confinement !== undefined,
  });
};

const driverFor = (id: ProviderId): ProviderDriver => ({
  id,
  program: 'pi',
  createClient: (program, timeout, context, confinement) =>
    piClient(id, program, timeout, context, { confinement, isProfile: false }),
  createProfileClient: (program, timeout, context) => piClient(id, program, timeout, context, { isProfile: true }),
  signIn: { kind: 'program' },
  authState: (account) => ({ kind: account?.type ?? 'unknown' }),
});

export const piDrivers: readonly ProviderDriver[] = (['pi', 'openrouter', 'deepseek', 'inception'] as const).map(driverFor);
