import { DEFAULT_PROVIDER_ACCOUNT } from '@tevu/contracts/agents';
import type { AgentProfile } from '../model/agent-profile.ts';

/** What an agent runs on. */
export type Runtime = Pick<AgentProfile, 'provider' | 'model' | 'reasoningEffort' | 'providerAccountId'>;

export interface RuntimeNames {
  readonly provider: (runtime: Runtime) => string;
  readonly account: (runtime: Runtime) => string;
  readonly model: (runtime: Runtime) => string;
  readonly effort: (runtime: Runtime) => string;
}

const accountOf = ({ providerAccountId }: Runtime): string => providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT;

/** Names the model, and of the rest only what tells the two apart. */
const label = (one: Runtime, other: Runtime, names: RuntimeNames): string =>
  [
    one.provider !== other.provider && names.provider(one),
    one.provider === other.provider && accountOf(one) !== accountOf(other) && names.account(one),
    names.model(one),
    one.reasoningEffort !== other.reasoningEffort && names.effort(one),
  ]
    .filter(Boolean)
    .join(' · ');

/** What works now and what follows; null when the next turn runs like this one. */
export const modelChange = (running: Runtime, next: Runtime, names: RuntimeNames) => {
  const isSame =
    running.provider === next.provider &&
    running.model === next.model &&
    running.reasoningEffort === next.reasoningEffort &&
    accountOf(running) === accountOf(next);
  return isSame ? null : { running: label(running, next, names), next: label(next, running, names) };
};
