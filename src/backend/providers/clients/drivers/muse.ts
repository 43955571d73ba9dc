import { agentProviderDescriptor } from '@tevu/contracts/agent-providers';
import { sourceText } from '@tevu/i18n/source-text';
import { spawnChild } from '../../../core/processes/child-process.ts';
import { cliPathEnvironment } from '../login-shell.ts';
import { MuseAgentClient } from '../muse/muse-client.ts';
import type { LocatedProgram } from '../program-detection.ts';
import type { Confinement, ProviderClientContext, ProviderDriver } from './driver.ts';

const create = (
  program: LocatedProgram,
  requestTimeoutMs: number,
  context: ProviderClientContext,
  { confinement, isProfile }: { readonly confinement?: Confinement | undefined; readonly isProfile: boolean },
) =>
  new MuseAgentClient({
    ...{ requestTimeoutMs, executable: program.executable, processes: context.processes },
    environment: () => {
      const own = { ...cliPathEnvironment(program), ...context.accountEnvironment };
      return { ...own, ...context.agentEnvironment({ ...process.env, ...own }) };
    },
    apiKey: () => context.apiKey('muse'),
    spawn: (target, env) => {
      const start = (confined: typeof target, environment: NodeJS.ProcessEnv) => spawnChild(confined, { env: environment });
      return confinement ? context.confine('muse', confinement)(target, env, start) : start(target, env);
    },
    toolBridge: isProfile ? null : context.toolBridge,
    signInMessage: sourceText(agentProviderDescriptor('muse').signInMessage),
    isConfined: confinement !== undefined,
  });

export const museDriver: ProviderDriver = {
  id: 'muse',
  program: 'muse',
  createClient: (program, timeout, context, confinement) => create(program, timeout, context, { confinement, isProfile: false }),
  createProfileClient: (program, timeout, context) => create(program, timeout, context, { isProfile: true }),
  signIn: { kind: 'program' },
  authState: (account) => (account ? { kind: account.type, email: account.email ?? null } : { kind: 'unknown' }),
};
