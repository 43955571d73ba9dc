import type { AgentEvent } from '@tevu/contracts/agent-events';
import {
  type AgentModelChoice,
  type AgentSummary,
  DEFAULT_PROVIDER_ACCOUNT,
  isProviderId,
  type ProviderAccountId,
  type ProviderId,
} from '@tevu/contracts/agents';
import type { AccountUsage } from '@tevu/contracts/provider-status';
import type { AgentRuntimeSnapshot } from '@tevu/contracts/runtime-snapshot';
import { Effect } from 'effect';
import type { RefusedTurn, UsageLimitGate } from '../../neighbours/usage-limits.ts';
import { toollessLimitMessage } from './limit-texts.ts';

/** How long a model that failed a turn is passed over. */
const PROVIDER_FAILURE_HOLD_MS = 5 * 60_000;
/** When to look again at a limit that names no end. */
const USAGE_LIMIT_RECHECK_MS = 15 * 60_000;
/** Clocks differ: a provider may still refuse in the first moments. */
const RESET_GRACE_MS = 5000;
/** Timers take no longer delay. */
const MAX_TIMER_MS = 2_147_483_647;

type Choice = Pick<AgentSummary, 'provider' | 'model' | 'providerAccountId'>;
interface Limit {
  readonly choice: AgentModelChoice;
  resetsAt: number | null;
  timer: NodeJS.Timeout;
}

export interface UsageLimitPorts {
  readonly agents: { readonly list: () => readonly AgentSummary[] };
  /** The limits of the providers' own sign-ins, as they were told last. */
  readonly usage: () => AccountUsage;
  /** Asks the providers. */
  readonly readUsage: Effect.Effect<AccountUsage>;
  readonly emit: (event: AgentEvent) => void;
  /** A model was held or is free again: what depends on it looks once more. */
  readonly changed: () => void;
}

export const limitKey = ({ provider, model, providerAccountId }: Choice): string =>
  JSON.stringify([provider, providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT, model]);

/** The latest end of a spent window that is still to come, in seconds. */
export const spentWindowReset = ({ limits }: AccountUsage, now = Date.now()): number | null => {
  const ends = limits
    .flatMap(({ primary, secondary }) => [primary, secondary])
    .flatMap((window) => (window && window.usedPercent >= 100 && window.resetsAt !== null ? window.resetsAt : []))
    .filter((resetsAt) => resetsAt * 1000 > now);
  return ends.length === 0 ? null : Math.max(...ends);
};

/**
 * Keeps work from models that cannot answer: those whose limit is spent hold back all that waits for them, and those that failed
 * a turn are passed over by agents that may choose another.
 */
export class UsageLimits implements UsageLimitGate {
  readonly #ports: UsageLimitPorts;
  readonly #limits = new Map<string, Limit>();
  readonly #failures = new Map<string, NodeJS.Timeout>();
  /** Limits that people know of, until a turn on the model works again. */
  readonly #announced = new Set<string>();
  #isDisposed = false;

  constructor(ports: UsageLimitPorts) {
    this.#ports = ports;
  }

  takesRefusedTurn({ agentId, model, message }: RefusedTurn): boolean {
    const agent = this.#agent(agentId);
    if (agent === undefined || !isProviderId(agent.provider) || toollessLimitMessage(message) === null) return false;
    this.reached(agentId, this.#resetOf(agent.provider, agent.providerAccountId, this.#ports.usage()), model);
    return true;
  }

  /** `resetsAt` counts seconds. */
  reached(agentId: string, resetsAt: number | null, model: string): void {
    const agent = this.#agent(agentId);
    if (agent === undefined || !isProviderId(agent.provider) || this.#isDisposed) return;
    const { provider, providerAccountId } = agent;
    const choice: AgentModelChoice = { provider, model, ...(providerAccountId && { providerAccountId }) };
    const key = limitKey(choice);
    this.#arm(key, choice, resetsAt);
    this.#ports.changed();
    if (this.#announced.has(key)) return;
    this.#announced.add(key);
    const agentCount = this.#ports.agents.list().filter((other) => limitKey(other) === key).length;
    this.#ports.emit({ type: 'usage-limit-reached', agentId, provider, agentCount, resetsAt });
  }

  failed(agentId: string, model: string | null = null): void {
    const agent = this.#agent(agentId);
    if (agent === undefined || this.#isDisposed) return;
    const key = limitKey({ ...agent, model: model ?? agent.model });
    clearTimeout(this.#failures.get(key));
    const release = () => {
      this.#failures.delete(key);
      this.#ports.changed();
    };
    this.#failures.set(key, setTimeout(release, PROVIDER_FAILURE_HOLD_MS).unref());
  }

  turnEnded(agentId: string, model: string, failed: boolean): void {
    const agent = this.#agent(agentId);
    if (agent === undefined) return;
    const key = limitKey({ ...agent, model });
    if (failed) {
      if (!this.#limits.has(key)) this.failed(agentId, model);
      return;
    }
    this.#announced.delete(key);
    const failure = this.#failures.get(key);
    clearTimeout(failure);
    if (this.#failures.delete(key)) this.#ports.changed();
  }

  mayDrain(agentId: string): boolean {
    const agent = this.#agent(agentId);
    return agent === undefined || !this.#limits.has(limitKey(agent));
  }

  isFailed(key: string): boolean {
    return this.#failures.has(key);
  }

  isHeld(choice: Choice): boolean {
    const key = limitKey(choice);
    return this.#limits.has(key) || this.#failures.has(key);
  }

  limitedAgents(): NonNullable<AgentRuntimeSnapshot['usageLimits']> {
    return this.#ports.agents.list().flatMap((agent) => {
      const limit = this.#limits.get(limitKey(agent));
      return limit ? [{ agentId: agent.id, resetsAt: limit.resetsAt }] : [];
    });
  }

  limitedModels(): NonNullable<AgentRuntimeSnapshot['usageLimitedModels']> {
    return [...this.#limits.values()].map(({ choice, resetsAt }) => ({ ...choice, resetsAt }));
  }

  /** Somebody signed in anew: what was known of the account holds no more. */
  accountReset(provider: ProviderId, accountId: ProviderAccountId | null): void {
    const account = accountId ?? DEFAULT_PROVIDER_ACCOUNT;
    const isOf = (key: string): boolean => {
      const [ofProvider, ofAccount] = JSON.parse(key) as string[];
      return ofProvider === provider && ofAccount === account;
    };
    const held = [...this.#limits.keys(), ...this.#failures.keys()].filter(isOf);
    for (const key of held) this.#release(key);
    if (held.length > 0) this.#ports.changed();
  }

  dispose(): void {
    this.#isDisposed = true;
    for (const key of [...this.#limits.keys(), ...this.#failures.keys()]) this.#release(key);
  }

  #agent(agentId: string): AgentSummary | undefined {
    return this.#ports.agents.list().find(({ id }) => id === agentId);
  }

  /** Readings tell of the provider's own sign-in alone. */
  #resetOf(provider: ProviderId, accountId: string | null | undefined, usage: AccountUsage): number | null {
    if ((accountId ?? DEFAULT_PROVIDER_ACCOUNT) !== DEFAULT_PROVIDER_ACCOUNT) return null;
    return spentWindowReset({ limits: usage.limits.filter(({ id }) => id === provider) });
  }

  #arm(key: string, choice: AgentModelChoice, resetsAt: number | null): void {
    clearTimeout(this.#limits.get(key)?.timer);
    const delay = resetsAt === null ? USAGE_LIMIT_RECHECK_MS : resetsAt * 1000 - Date.now() + RESET_GRACE_MS;
    const check = () => void Effect.runPromise(this.#check(key));
    const timer = setTimeout(check, Math.min(Math.max(0, delay), MAX_TIMER_MS)).unref();
    this.#limits.set(key, { choice, resetsAt, timer });
  }

  /** A limit whose end has come, or that names none: the provider says whether it still holds, else the next turn does. */
  readonly #check = Effect.fnUntraced({ self: this }, function* (key: string) {
    const usage = yield* this.#ports.readUsage;
    const limit = this.#limits.get(key);
    if (limit === undefined || this.#isDisposed) return;
    const { provider, providerAccountId } = limit.choice;
    const resetsAt = this.#resetOf(provider, providerAccountId, usage);
    if (resetsAt === null) this.#release(key);
    else this.#arm(key, limit.choice, resetsAt);
    this.#ports.changed();
  });

  #release(key: string): void {
    clearTimeout(this.#limits.get(key)?.timer);
    clearTimeout(this.#failures.get(key));
    this.#limits.delete(key);
    this.#failures.delete(key);
  }
}
