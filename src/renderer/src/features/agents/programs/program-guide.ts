import { agentProviderName } from '@tevu/contracts/agent-providers';
import { isProviderId, type ProviderId, type ProviderRef } from '@tevu/contracts/agents';
import type { AgentProviderStatus, AgentStatus } from '@tevu/contracts/provider-status';

interface AgentProgram {
  /** What installs the program, in a terminal. */
  readonly install: string;
  /** What signs in to it. */
  readonly signIn: string;
}

const PROGRAMS: Readonly<Partial<Record<ProviderId, AgentProgram>>> = {
  codex: { install: 'npm install -g @openai/codex', signIn: 'codex login' },
  claude: { install: 'npm install -g @anthropic-ai/claude-code', signIn: 'claude auth login' },
  opencode: { install: 'npm install -g opencode-ai', signIn: 'opencode auth login' },
};

/** The commands that are still missing before agents can run on a provider, in their order. */
export const missingCommands = ({ id, state, version }: Pick<AgentProviderStatus, 'id' | 'state' | 'version'>): string[] => {
  const program = PROGRAMS[id as ProviderRef as ProviderId];
  if (!program || state === 'available' || state === 'checking' || state === 'not-started') return [];
  if (needsSignIn({ state })) return [program.signIn];
  if (state === 'outdated') return [program.install];
  // A program that is there has told its version.
  return version === null ? [program.install, program.signIn] : [];
};

/** Those that a person may use, the one with the shortest way to work first. */
export const offeredPrograms = (status: AgentStatus | null): AgentProviderStatus[] =>
  (status?.providers ?? [])
    .filter(({ off }) => off !== true)
    .toSorted((one, other) => Number(needsSignIn(other)) - Number(needsSignIn(one)));

export const needsSignIn = ({ state }: Pick<AgentProviderStatus, 'state'>): boolean => state === 'sign-in-required';

export const programName = ({ id, displayName }: Pick<AgentProviderStatus, 'id' | 'displayName'>): string =>
  isProviderId(id) ? agentProviderName(id) : (displayName ?? id);
