import type { AgentSummary } from '@tevu/contracts/agents';
import {
  type AgentAdminSettings,
  type ApprovalAutomationPreference,
  type ApprovalMode,
  agentApprovalMode,
  type UpdateAgentAdminSettings,
} from '@tevu/contracts/ipc-approvals';
import { Effect, Semaphore } from 'effect';
import { causeHelpers, wrappingFailure } from '../../../core/effect-boundary.ts';
import { findAgent, type SettingsAgents } from './settings-agents.ts';

export class AgentSettingsFailure extends wrappingFailure('AgentSettingsFailure') {}
const { rewrap, sync } = causeHelpers(AgentSettingsFailure);

export interface AgentAdminSettingsOptions {
  readonly agents: SettingsAgents;
  readonly approvalAutomation: {
    current(): ApprovalAutomationPreference;
    set(level: { agentId: string; approvalMode: ApprovalMode }): Effect.Effect<unknown, { readonly cause?: unknown }>;
  };
}

/** How far an agent reaches, and what it may do without asking. */
export const createAgentAdminSettings = ({ agents, approvalAutomation }: AgentAdminSettingsOptions) => {
  const permit = Semaphore.makeUnsafe(1);

  const settingsOf = (agent: AgentSummary): AgentAdminSettings => {
    const approvalMode = agentApprovalMode(approvalAutomation.current(), agent.id);
    // The lock is for clients that still read it.
    return { access: agent.access ?? 'full', autoApprove: approvalMode === 'full', autoApproveLocked: false, approvalMode };
  };

  /** Older clients know but two levels: ask first, and full. */
  const requestedMode = ({ agentId, approvalMode, autoApprove }: UpdateAgentAdminSettings): ApprovalMode | undefined => {
    if (autoApprove === undefined) return approvalMode;
    const current = agentApprovalMode(approvalAutomation.current(), agentId);
    if (autoApprove) return 'full';
    return current === 'full' ? 'ask' : current;
  };

  const update = Effect.fn('AgentAdminSettings.update')(function* (input: UpdateAgentAdminSettings) {
    const { agentId, access } = input;
    let agent = yield* sync(() => findAgent(agents, agentId));
    const approvalMode = requestedMode(input);
    const setLevel = approvalMode === undefined ? Effect.void : rewrap(approvalAutomation.set({ agentId, approvalMode }));
    // What confines comes first, so that the agent is at no moment freer than before and after.
    if (access !== 'workspace') yield* setLevel;
    if (access !== undefined) agent = yield* rewrap(agents.updateAgent({ agentId, access }));
    if (access === 'workspace') yield* setLevel;
    return settingsOf(agent);
  });

  return {
    read: (agentId: string): AgentAdminSettings => settingsOf(findAgent(agents, agentId)),
    update: (input: UpdateAgentAdminSettings) => permit.withPermit(Effect.uninterruptible(update(input))),
  };
};
