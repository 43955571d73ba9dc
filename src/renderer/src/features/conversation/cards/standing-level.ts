import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { type Accessor, createEffect, createSignal, on } from 'solid-js';
import { conversationPort } from '../../../ports.ts';
import type { PendingApproval } from '../turns.ts';
import type { AlwaysAllow } from './approval/command-approval-card.tsx';

/** What the agent may do without asking, read anew with every approval, and how to give it more. */
export const createStandingLevel = (agentId: string, serverId: string, approval: Accessor<PendingApproval | null>) => {
  const [mode, setMode] = createSignal<ApprovalMode | undefined>();
  const port = () => conversationPort().agent;
  createEffect(
    on(approval, (waiting) => {
      if (!waiting) return;
      port()
        .getAgentAdminSettings(agentId, serverId)
        .then(
          ({ approvalMode }) => setMode(approvalMode),
          // The card works without it.
          () => setMode(undefined),
        );
    }),
  );
  return {
    mode,
    /** Undefined when more leave would not help. */
    offerFor: ({ kind }: PendingApproval): AlwaysAllow | undefined => {
      const current = mode();
      if (current === undefined || current === 'full') return undefined;
      const level = kind === 'file-change' && current === 'ask' ? 'auto-edits' : 'full';
      return {
        level,
        grant: async () => {
          const settings = await port().updateAgentAdminSettings({ agentId, approvalMode: level }, serverId);
          setMode(settings.approvalMode);
          return settings.approvalMode === level;
        },
      };
    },
  };
};
