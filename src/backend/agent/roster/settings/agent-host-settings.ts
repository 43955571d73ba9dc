import {
  type AgentBackupModelSettings,
  type AgentBackupModels,
  type AgentDefaults,
  type AgentHostSettings,
  type AgentSummary,
  type AgentTaskLimitSettings,
  agentAutomationAllowed,
  agentComputerUseEnabled,
  type BusyMessageMode,
  type UpdateAgentHostSettings,
} from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { causeHelpers, wrappingFailure } from '../../../core/effect-boundary.ts';
import type { AgentUpdate } from '../agent-store.ts';
import { findAgent, type SettingsAgents } from './settings-agents.ts';

export class AgentHostSettingsFailure extends wrappingFailure('AgentHostSettingsFailure') {}
const { rewrap, sync } = causeHelpers(AgentHostSettingsFailure);

export interface AgentHostSettingsOptions {
  readonly agents: SettingsAgents;
  readonly busyMessageMode: { get(): { readonly mode: BusyMessageMode } };
  readonly agentDefaults: { get(): AgentDefaults };
}

/** Settings that concern the computer on which an agent runs. */
export const createAgentHostSettings = ({ agents, busyMessageMode, agentDefaults }: AgentHostSettingsOptions) => {
  const hostSettings = (agent: AgentSummary): AgentHostSettings => ({
    computerUse: agentComputerUseEnabled(agent),
    allowAutomation: agentAutomationAllowed(agent, agentDefaults.get()),
    busyMessageMode: agent.busyMessageMode ?? null,
    defaultBusyMessageMode: busyMessageMode.get().mode,
  });
  const backupModelSettings = ({ backupModels, usageLimitReturn }: AgentSummary): AgentBackupModelSettings => ({
    backupModels: backupModels ?? null,
    usageLimitReturn: usageLimitReturn ?? null,
  });
  const taskLimitSettings = ({ taskLimit }: AgentSummary): AgentTaskLimitSettings => ({ taskLimit: taskLimit ?? null });

  const write = <Settings>(change: AgentUpdate, settings: (agent: AgentSummary) => Settings) =>
    sync(() => findAgent(agents, change.agentId)).pipe(
      Effect.andThen(() => rewrap(agents.updateAgent(change))),
      Effect.map(settings),
      Effect.uninterruptible,
      Effect.withSpan('AgentHostSettings.update'),
    );

  return {
    read: (agentId: string) => hostSettings(findAgent(agents, agentId)),
    update: (change: UpdateAgentHostSettings) => write(change, hostSettings),
    readBackupModels: (agentId: string) => backupModelSettings(findAgent(agents, agentId)),
    updateBackupModels: (change: { readonly agentId: string; readonly backupModels: AgentBackupModels | null }) =>
      write(change, backupModelSettings),
    readTaskLimit: (agentId: string) => taskLimitSettings(findAgent(agents, agentId)),
    updateTaskLimit: (change: { readonly agentId: string; readonly taskLimit: number | null }) =>
      write(change, taskLimitSettings),
  };
};
