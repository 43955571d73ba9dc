import { randomUUID } from 'node:crypto';
import {
  type AgentModelOption,
  AVATAR_HUES,
  agentComputerUseEnabled,
  DEFAULT_PROVIDER_ACCOUNT,
  type ProviderId,
} from '@tevu/contracts/agents';
import { clipText } from '@tevu/contracts/clip-text';
import { APPROVAL_MODES, type ApprovalMode } from '@tevu/contracts/ipc-approvals';
import type { AgentProviderStatus } from '@tevu/contracts/provider-status';
import { errorMessage } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';
import { Cause, Effect, Exit } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { Preferences } from '../../core/preferences/preferences.ts';
import { workspaceAccessEnforced } from '../../providers/clients/codex/codex-turn-settings.ts';
import type { ToolApprovalOptions } from '../attention/approvals.ts';
import type { AttentionRegistry } from '../attention/attention-registry.ts';
import type { AgentUpdate } from '../roster/agent-store.ts';
import type { NewAgent } from '../roster/agent-workspaces.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';
import {
  type ListAccounts,
  listModelsPayload,
  requestedBackupModels,
  requestedRuntime,
  requestedToolModel,
} from './agent-models.ts';
import type { ToolInput } from './catalogue/catalogue.ts';
import type { ToolCall, ToolHandlers } from './tool-call.ts';
import { ToolRefused, toolResult } from './tool-result.ts';

const logger = createTevuLogger('agent-tools');

interface Failure {
  readonly cause?: unknown;
}
export interface AgentToolPorts {
  readonly attention: Pick<AttentionRegistry, 'awaitToolApproval'>;
  /** The agents of the caller's space, hidden ones and the caller too. */
  readonly teammates: (agentId: string) => readonly StoredAgent[];
  /** Into the space of the agent that asks for it. */
  readonly createAgentProfile: (agent: NewAgent, initiatingAgentId: string) => Effect.Effect<StoredAgent, Failure>;
  readonly updateAgent: (change: AgentUpdate, initiatingAgentId: string) => Effect.Effect<StoredAgent, Failure>;
  readonly models: () => readonly AgentModelOption[];
  readonly providers: () => readonly AgentProviderStatus[];
  readonly preferredProvider: () => ProviderId;
  readonly approvalAutomation: Pick<Preferences['approvalAutomation'], 'approvalMode' | 'set'>;
  readonly preferences: Pick<Preferences, 'language' | 'appearance' | 'interfaceSize'>;
}

interface SettingChange {
  /** What the person is asked. */
  readonly reason: string;
  readonly apply: Effect.Effect<unknown, Failure>;
}

const SHORT_TEXT = 300;

type Reach = Pick<ToolInput<'update_agents'>, 'access' | 'computerUse'>;
/** Only the person gives an agent more than it has. */
const widens = (agent: StoredAgent, { access, computerUse }: Reach): boolean =>
  (access === 'full' && workspaceAccessEnforced(agent)) || (computerUse === true && !agentComputerUseEnabled(agent));
const refuseWidening = (agent: StoredAgent, reach: Reach): void => {
  if (widens(agent, reach)) throw new ToolRefused(sourceText('error.agent.onlyUserWidensSettings'));
};
const lowerMode = (one: ApprovalMode, other: ApprovalMode): ApprovalMode =>
  APPROVAL_MODES.indexOf(one) < APPROVAL_MODES.indexOf(other) ? one : other;

const settingsOf = (agent: StoredAgent) => ({
  name: agent.name,
  provider: agent.provider,
  model: agent.model,
  reasoningEffort: agent.reasoningEffort,
  ...(agent.pendingRuntime && { pendingRuntime: agent.pendingRuntime }),
  access: workspaceAccessEnforced(agent) ? 'workspace' : 'full',
  computerUse: agentComputerUseEnabled(agent),
  notifications: agent.notifications,
});
const withAccount = <Choice extends { readonly providerAccountId?: string }>(choice: Choice) => ({
  ...choice,
  providerAccountId: choice.providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT,
});
const accountSetupOf = ({ providerAccountId, backupModels, usageLimitReturn }: StoredAgent) => ({
  providerAccountId: providerAccountId ?? DEFAULT_PROVIDER_ACCOUNT,
  backupModels: backupModels ? { ...backupModels, order: backupModels.order.map(withAccount) } : null,
  usageLimitReturn: usageLimitReturn ? withAccount(usageLimitReturn) : null,
});

const short = (text: string | null | undefined) => text && clipText(text, SHORT_TEXT);
const providerPayload = (status: AgentProviderStatus) => ({
  id: status.id,
  name: short(status.displayName),
  enabled: status.off !== true,
  state: status.state,
  version: short(status.version),
  message: short(status.message),
  lastError: short(status.lastError),
  cliSource: status.cliSource ?? null,
  restartPending: status.restartPending === true,
  usesSavedKey: status.apiKeyInUse === true,
  // Never the address of the person behind an account.
  accounts: status.accounts?.map(({ id, label, state }) => ({ id, label, state })),
});

/** Tools with which agents read and change agents. None of them gives an agent more than the person gave. */
export const agentTools = (ports: AgentToolPorts): ToolHandlers => {
  const { attention, teammates, createAgentProfile, updateAgent, models, providers, approvalAutomation, preferences } = ports;
  const teammate = (callerId: string, agentId: string): StoredAgent => {
    const agent = teammates(callerId).find(({ id }) => id === agentId);
    if (!agent) throw new ToolRefused(sourceText('error.agent.unknown', { id: agentId }));
    return agent;
  };
  const accounts: ListAccounts = (provider) => providers().find(({ id }) => id === provider)?.accounts ?? null;

  const changeOne = Effect.fnUntraced(function* (callerId: string, agentId: string, input: ToolInput<'update_agents'>) {
    const agent = teammate(callerId, agentId);
    refuseWidening(agent, input);
    const { access, computerUse, notifications } = input;
    const change = { agentId, access, computerUse, notifications, ...requestedRuntime(agent, input, models()) };
    return { agentId, ok: true, ...settingsOf(yield* updateAgent(change, callerId)) };
  });

  const ask = (
    { client, request, ...place }: Omit<ToolCall, 'input' | 'callId'>,
    reason: string,
    options?: ToolApprovalOptions,
  ) => {
    const { agentId, threadId, turnId } = place;
    const shown = { agentId, threadId, turnId, kind: 'permissions', reason } as const;
    const nothingMore = { command: null, cwd: null, grantRoot: null, permissions: null };
    return attention.awaitToolApproval(client, request, { ...shown, ...nothingMore }, options);
  };

  const settingChange = ({ key, value }: ToolInput<'change_setting'>['change']): SettingChange => {
    const { appearance, interfaceSize, language } = preferences;
    switch (key) {
      case 'appLanguage':
        return { reason: sourceText('status.agent.changeLanguage', { value }), apply: language.set({ language: value }) };
      case 'appAppearance':
        return { reason: sourceText('status.agent.changeAppearance', { value }), apply: appearance.set({ appearance: value }) };
      case 'appInterfaceSize':
        return {
          reason: sourceText('status.agent.changeInterfaceSize', { value }),
          apply: interfaceSize.set({ percent: value }),
        };
    }
  };

  return {
    list_models: ({ agentId, input }) => {
      const inUse = teammates(agentId);
      return toolResult(listModelsPayload(models(), ports.preferredProvider(), accounts, { ...input, inUse }));
    },

    list_providers: () => toolResult({ providers: providers().map(providerPayload) }),

    get_settings: () =>
      toolResult({
        appLanguage: preferences.language.preference.language,
        appAppearance: preferences.appearance.preference.appearance,
        appInterfaceSize: preferences.interfaceSize.preference.percent,
      }),

    change_setting: Effect.fn('tools.change_setting')(function* ({ input: { change }, ...call }) {
      const { reason, apply } = settingChange(change);
      if ((yield* ask(call, reason, { ownerOnly: true, alwaysAsk: true })) !== 'accept') {
        throw new ToolRefused('The user did not allow the change.');
      }
      yield* apply;
      return toolResult({ status: 'changed', ...change });
    }),

    read_agent: ({ agentId: callerId, input }) => {
      const agent = teammate(callerId, input.agentId ?? callerId);
      const { id, title, description } = agent;
      const approvalMode = approvalAutomation.approvalMode(id);
      return toolResult({ id, title, description, ...settingsOf(agent), ...accountSetupOf(agent), approvalMode });
    },

    create_agent: Effect.fn('tools.create_agent')(function* ({ input, ...call }) {
      const { agentId: callerId } = call;
      const caller = teammate(callerId, callerId);
      const { name, title, description = '', reasoningEffort } = input;
      const model = requestedToolModel(input, models());
      const reason = sourceText('status.agent.createAgentApproval', {
        name,
        // Whole: its end could say the opposite.
        description,
      });
      const decision = yield* ask(call, reason);
      if (decision !== 'accept') throw new ToolRefused('The user did not allow the new agent.');
      const hue = AVATAR_HUES[Math.floor(Math.random() * AVATAR_HUES.length)] ?? null;
      const created = yield* createAgentProfile(
        {
          name,
          title: title ?? '',
          description,
          avatarSeed: randomUUID(),
          avatarHue: hue,
          ...(model && {
            provider: model.provider as ProviderId,
            model: model.id,
            reasoningEffort: reasoningEffort ?? model.defaultReasoningEffort,
          }),
          access: caller.access,
          computerUse: caller.computerUse,
        },
        callerId,
      );
      const [own, others] = [callerId, created.id].map((id) => approvalAutomation.approvalMode(id)) as [
        ApprovalMode,
        ApprovalMode,
      ];
      const approvalMode = lowerMode(own, others);
      if (approvalMode !== others) yield* approvalAutomation.set({ agentId: created.id, approvalMode });
      return toolResult({ status: 'created', agentId: created.id, ...settingsOf(created), approvalMode });
    }),

    update_profile: Effect.fn('tools.update_profile')(function* ({ agentId: callerId, input }) {
      const { agentId = callerId, backupModels, provider, model, reasoningEffort, ...profile } = input;
      const agent = teammate(callerId, agentId);
      refuseWidening(agent, input);
      const runtime = requestedRuntime(agent, { provider, model, reasoningEffort }, models());
      const own = { ...agent, ...runtime };
      const change = {
        agentId,
        ...profile,
        ...runtime,
        ...(backupModels !== undefined && { backupModels: requestedBackupModels(backupModels, models(), accounts, own) }),
      };
      const updated = yield* updateAgent(change, callerId);
      const { title, description } = updated;
      return toolResult({ agentId, title, description, ...settingsOf(updated), ...accountSetupOf(updated) });
    }),

    update_agents: Effect.fn('tools.update_agents')(function* ({ agentId: callerId, input }) {
      const { agentIds, ...settings } = input;
      if (Object.values(settings).every((setting) => setting === undefined)) {
        throw new ToolRefused('At least one setting is required.');
      }
      requestedToolModel(input, models());
      const results = yield* Effect.forEach(agentIds, (agentId) =>
        Effect.map(Effect.exit(Effect.uninterruptible(changeOne(callerId, agentId, input))), (exit) => {
          if (Exit.isSuccess(exit)) return exit.value;
          const error = errorMessage(Cause.squash(exit.cause), 'The agent was not changed.');
          logger.warn('An agent in update_agents was not updated.', { agentId, error });
          return { agentId, ok: false, error };
        }),
      );
      const updated = results.filter(({ ok }) => ok).length;
      return toolResult({ updated, failed: results.length - updated, results });
    }),
  };
};
