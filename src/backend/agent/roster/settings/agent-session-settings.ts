import {
  type AgentSessionSettings,
  type AgentSummary,
  SESSION_SETTING_LIMITS,
  type SessionSettingOption,
  type SessionSettingValue,
  sessionSettingOption,
} from '@tevu/contracts/agents';
import { decoder, listing, record } from '@tevu/contracts/decoder-kit';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { causeHelpers, wrappingFailure } from '../../../core/effect-boundary.ts';
import { providerIdentity, sessionSettingsOverrides } from '../../../providers/clients/codex/codex-turn-settings.ts';
import type { AgentProviderClient } from '../../../providers/clients/contract.ts';
import type { AgentStore } from '../agent-store.ts';

export class AgentSessionSettingsFailure extends wrappingFailure('AgentSessionSettingsFailure') {}
const { sync } = causeHelpers(AgentSessionSettingsFailure);

export interface AgentSessionSettingsOptions {
  readonly agents: Pick<AgentStore, 'require' | 'setSessionSettingOverrides'>;
  /** The program that works for the agent now. */
  readonly clientForAgent: (agent: AgentSummary) => Pick<AgentProviderClient, 'offersSessionSettings' | 'request'> | null;
  /** The session of the agent's own chat. */
  readonly openSession: (agent: AgentSummary) => string | null;
}

const decodeOffered = decoder(
  record({ options: listing(sessionSettingOption, 'session setting', SESSION_SETTING_LIMITS.settings) }),
  'Invalid session settings.',
);

const fits = (option: SessionSettingOption, value: SessionSettingValue): boolean =>
  option.type === 'boolean' ? typeof value === 'boolean' : option.options.some((choice) => choice.value === value);

/** Settings that an agent's program offers by itself. They are known once the agent has a session. */
export const createAgentSessionSettings = ({ agents, clientForAgent, openSession }: AgentSessionSettingsOptions) => {
  const optionsOf = (agent: AgentSummary): Effect.Effect<readonly SessionSettingOption[]> => {
    const client = clientForAgent(agent);
    const threadId = openSession(agent);
    if (!client?.offersSessionSettings || threadId === null) return Effect.succeed([]);
    const offered = client.request('tevu/sessionSettings/read', { threadId }, (answer) => decodeOffered(answer).options);
    // A program that has not opened the session yet offers nothing.
    return Effect.orElseSucceed(offered, () => []);
  };

  const read = Effect.fn('AgentSessionSettings.read')(function* (agentId: string) {
    const options = yield* optionsOf(yield* sync(() => agents.require(agentId)));
    const agent = yield* sync(() => agents.require(agentId));
    const overrides = { ...sessionSettingsOverrides(agent) };
    const identity = providerIdentity(agent);
    const isReset = agent.sessionSettingResets?.includes(identity) === true;
    const pending =
      isReset || options.some(({ id, currentValue }) => Object.hasOwn(overrides, id) && overrides[id] !== currentValue);
    return { agentId, providerIdentity: identity, pending, options: [...options], overrides } satisfies AgentSessionSettings;
  });

  /** Without a value the program's own counts again, from a session that is opened anew. */
  const store = (agentId: string, settingId: string, value?: SessionSettingValue): void => {
    const agent = agents.require(agentId);
    const identity = providerIdentity(agent);
    const own = Object.entries(sessionSettingsOverrides(agent)).filter(([id]) => id !== settingId);
    if (value !== undefined) own.push([settingId, value]);
    // Those of models that were left long ago make room.
    const kept = Object.entries(agent.sessionSettingOverrides ?? {})
      .filter(([other]) => other !== identity)
      .slice(1 - SESSION_SETTING_LIMITS.identities);
    const chosen: typeof kept = own.length > 0 ? [[identity, Object.fromEntries(own)]] : [];
    agents.setSessionSettingOverrides(
      agentId,
      Object.fromEntries([...kept, ...chosen]),
      value === undefined ? identity : undefined,
    );
  };

  const set = Effect.fn('AgentSessionSettings.set')(function* (change: {
    readonly agentId: string;
    readonly settingId: string;
    readonly value: SessionSettingValue;
  }) {
    const { agentId, settingId, value } = change;
    const { options, providerIdentity: identity } = yield* read(agentId);
    yield* sync(() => {
      const option = options.find(({ id }) => id === settingId);
      const isSame = providerIdentity(agents.require(agentId)) === identity;
      if (!isSame || !option || !fits(option, value)) throw new Error(sourceText('error.provider.sessionSettingInvalid'));
      store(agentId, settingId, value);
    });
    return yield* read(agentId);
  });

  const reset = Effect.fn('AgentSessionSettings.reset')(function* (change: {
    readonly agentId: string;
    readonly settingId: string;
  }) {
    yield* sync(() => store(change.agentId, change.settingId));
    return yield* read(change.agentId);
  });

  return { read, set, reset };
};
