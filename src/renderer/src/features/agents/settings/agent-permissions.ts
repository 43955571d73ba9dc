import type { AgentAccess } from '@tevu/contracts/agents';
import type { AgentAdminSettings, ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { type Accessor, createEffect, createSignal, on, onCleanup } from 'solid-js';
import { appPort, conversationPort } from '../../../ports.ts';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';

/** How far an agent reaches, and what it may do without asking. */
export interface AgentPermissions {
  /** Undefined until the host has told it. */
  readonly approvalMode: Accessor<ApprovalMode | undefined>;
  readonly access: Accessor<AgentAccess | undefined>;
  /** Fails when the host refuses. */
  readonly update: (change: { approvalMode: ApprovalMode } | { access: AgentAccess }) => Promise<void>;
}

/** Older hosts know but two levels. */
const modeOf = ({ approvalMode, autoApprove }: AgentAdminSettings): ApprovalMode =>
  approvalMode ?? (autoApprove ? 'full' : 'ask');

/** What the host has, also when somebody else or an approval card changes it. */
export const createAgentPermissions = (agent: AgentProfile, serverId: string): AgentPermissions => {
  const [settings, setSettings] = createSignal<AgentAdminSettings>();
  const port = () => conversationPort().agent;
  let latest = 0;
  const take = async (answer: Promise<AgentAdminSettings>): Promise<void> => {
    latest += 1;
    const mine = latest;
    const given = await answer;
    if (mine === latest) setSettings(given);
  };
  // Nobody may be told that the agent asks when that is not known.
  const read = (): void => void take(port().getAgentAdminSettings(agent.id, serverId)).catch(() => {});
  createEffect(on(() => agent.access, read));
  onCleanup(appPort().onApprovalAutomation(read));
  return {
    approvalMode: () => {
      const given = settings();
      return given && modeOf(given);
    },
    access: () => settings()?.access,
    update: (change) => take(port().updateAgentAdminSettings({ agentId: agent.id, ...change }, serverId)),
  };
};
