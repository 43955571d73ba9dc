import type { AgentPermissions } from '../../agents/settings/agent-permissions.ts';
import type { PendingApproval } from '../turns.ts';
import type { AlwaysAllow } from './approval/command-approval-card.tsx';

/** How to spare the person such questions. Undefined when more leave would not help. */
export const alwaysAllowFor = (
  { kind }: PendingApproval,
  { approvalMode, update }: AgentPermissions,
): AlwaysAllow | undefined => {
  const current = approvalMode();
  if (current === undefined || current === 'full') return undefined;
  const level = kind === 'file-change' && current === 'ask' ? 'auto-edits' : 'full';
  return {
    level,
    grant: async () => {
      await update({ approvalMode: level });
      return approvalMode() === level;
    },
  };
};
