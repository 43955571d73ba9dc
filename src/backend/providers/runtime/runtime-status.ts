/** One status for everybody who looks, made of what each provider knows of itself. */
import type { AgentPhase, AgentStatus } from '@tevu/contracts/provider-status';
import type { SharedProvider } from './shared-provider.ts';

/** The preferred provider when it is connected, else the first one that is. */
export const primaryProvider = (providers: readonly SharedProvider[], preferred: string): SharedProvider | undefined => {
  const connected = providers.filter(({ isConnected }) => isConnected);
  return connected.find(({ id }) => id === preferred) ?? connected[0];
};

/** One connected provider makes the application ready, whatever happens to the others. */
const phaseOf = (providers: readonly SharedProvider[]): AgentPhase => {
  if (providers.some(({ isConnected }) => isConnected)) return 'ready';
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
