/** One status for everybody who looks, made of what each provider knows of itself. */
import type { AgentPhase, AgentStatus } from '@tevu/contracts/provider-status';
import type { SharedProvider } from './shared-provider.ts';

/** The preferred provider when it can answer, else the first one that can. */
export const primaryProvider = (providers: readonly SharedProvider[], preferred: string): SharedProvider | undefined => {
  const able = providers.filter(({ canAnswer }) => canAnswer);
  return able.find(({ id }) => id === preferred) ?? able[0];
};

/** One provider that can answer makes the application ready, whatever happens to the others. */
const phaseOf = (providers: readonly SharedProvider[]): AgentPhase => {
  if (providers.some(({ canAnswer }) => canAnswer)) return 'ready';
  if (!providers.some(({ isRecovering }) => isRecovering)) return 'blocked';
  return providers.some(({ hasFailed }) => hasFailed) ? 'restarting' : 'starting';
};

export const runtimeStatus = (
  providers: readonly SharedProvider[],
  preferred: string,
  life: 'idle' | 'running' | 'stopped',
): AgentStatus => {
  const primary = primaryProvider(providers, preferred);
  const phase = life === 'running' ? phaseOf(providers) : life;
  const first = providers.find(({ id }) => id === preferred);
  const message = first?.message ?? providers.find((provider) => provider.message !== null)?.message ?? null;
  return {
    phase,
    cliVersion: primary?.program?.version ?? null,
    auth: primary ? primary.driver.authState(primary.account) : { kind: 'unknown' },
    capabilities: { chat: primary ? 'ready' : 'unavailable', browser: 'unavailable', computerUse: 'unavailable' },
    providers: providers.map(({ row }) => row),
    message: phase === 'blocked' ? message : null,
    fullAccess: true,
  };
};
