/** Agent programs that a person added: any that speaks the Agent Client Protocol. */
import { sourceText } from '@tevu/i18n/source-text';
import { AcpAgentClient } from '../acp/acp-client.ts';
import { customAgentFlavor } from '../acp/acp-flavors.ts';
import { CustomAcpAgentsClient, type RunnableAgent } from '../acp/custom-agents-client.ts';
import type { Confinement, ProviderClientContext, ProviderDriver } from './driver.ts';

interface ChildNeeds {
  readonly timeoutMs: number;
  readonly context: ProviderClientContext;
  readonly confinement?: Confinement | undefined;
  readonly isProfile: boolean;
}

export const customAgentChild = (
  agent: RunnableAgent,
  executable: string,
  folder: string | null,
  { confinement, context, isProfile, timeoutMs }: ChildNeeds,
): AcpAgentClient => {
  const values = Object.fromEntries(agent.env.map(({ name, value }) => [name, value]));
  return new AcpAgentClient({
    provider: 'acp',
    ...{ executable, argv: agent.args, requestTimeoutMs: timeoutMs, processes: context.processes, label: agent.name },
    environment: () => {
      const own = { ...context.customAgents.launchEnvironment(executable), ...values };
      const shared = isProfile ? {} : context.agentEnvironment({ ...process.env, ...own });
      // What the person set for this program counts, but for Git's numbered entries, which go on behind its own.
      const added = Object.entries(shared).filter(([name]) => name.startsWith('GIT_CONFIG_') || !Object.hasOwn(own, name));
      return { ...own, ...Object.fromEntries(added) };
    },
    redactValues: () => Object.values(values),
    flavor: customAgentFlavor(agent.command),
    allowNoModels: true,
    discoveryCwd: () => folder ?? context.discoveryFolder(`custom-${agent.id}`),
    signInMessage: sourceText('error.provider.customAgentSignIn'),
    servesModel: () => context.customAgents.list().some(({ id }) => id === agent.id),
    toolBridge: isProfile ? null : context.toolBridge,
    isConfined: confinement !== undefined,
    ...(confinement && { start: context.confine('acp', confinement) }),
  });
};

const create = (needs: ChildNeeds): CustomAcpAgentsClient => {
  const { customAgents } = needs.context;
  return new CustomAcpAgentsClient({
    agents: customAgents.list,
    resolve: customAgents.resolve,
    createChild: (agent, executable, folder) => customAgentChild(agent, executable, folder, needs),
  });
};

export const customAgentsDriver: ProviderDriver = {
  id: 'acp',
  program: null,
  createClient: (_program, timeoutMs, context, confinement) => create({ timeoutMs, context, confinement, isProfile: false }),
  createProfileClient: (_program, timeoutMs, context) => create({ timeoutMs, context, isProfile: true }),
  signIn: { kind: 'program' },
  authState: () => ({ kind: 'none' }),
};
