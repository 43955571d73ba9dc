import { agentProviderCliName } from '@tevu/contracts/agent-providers';
import type { AgentModelOption } from '@tevu/contracts/agents';
import type { AnswerMeta } from '@tevu/ui/features/message-list/message-row.tsx';
import { isKnownAgentProvider } from '@tevu/ui/provider-names.ts';
import type { AgentProfile } from '../../model/agent-profile.ts';

/** What an answer is made with. `model`: the one that its turn names; while that runs, the agent's own. */
export const answerMeta = (
  agent: Pick<AgentProfile, 'provider' | 'model'>,
  model: string | undefined,
  options: readonly AgentModelOption[],
): AnswerMeta => {
  const id = model ?? agent.model;
  const option = options.find((one) => one.id === id && one.provider === agent.provider) ?? options.find((one) => one.id === id);
  const provider = option?.provider ?? agent.provider;
  const isCustom = provider === 'acp';
  // Programs list some models under names such as ": sonnet".
  const name = option?.name.replace(/^[\s:–—-]+/, '') || id;
  const program = isKnownAgentProvider(provider) ? agentProviderCliName(provider) : provider;
  return { provider, model: name, program: provider === 'opencode' ? '' : program, isCustom };
};
