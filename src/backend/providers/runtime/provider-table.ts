import { agentProviderName } from '@tevu/contracts/agent-providers';
import { sourceText } from '@tevu/i18n/source-text';
import type { SharedProvider } from './shared-provider.ts';

export const notReady = (provider: string): string =>
  sourceText('error.provider.cliNotReady', { provider: agentProviderName(provider) });

/** The providers that this build can drive, in the order in which they start. */
export class ProviderTable {
  readonly all: readonly SharedProvider[];

  constructor(all: readonly SharedProvider[]) {
    this.all = all;
  }

  /** An agent can name a provider that only a newer build knows. */
  find(id: string): SharedProvider | undefined {
    return this.all.find((provider) => provider.id === id);
  }

  require(id: string): SharedProvider {
    const provider = this.find(id);
    if (!provider) throw new Error(notReady(id));
    return provider;
  }
}
