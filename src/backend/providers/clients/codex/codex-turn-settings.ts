/** What an agent may do on this computer, in the words of the Codex app server. */

import { agentProviderDescriptor } from '@tevu/contracts/agent-providers';
import type { AgentModelOption, AgentSummary, SessionSettingValue } from '@tevu/contracts/agents';
import { isProviderId } from '@tevu/contracts/agents';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { ownValue } from '@tevu/contracts/runtime-values';
import { CODEX_PERSONAL_PROFILE, CODEX_SERVER_PROFILE } from './codex-profiles.ts';

type Access = Pick<AgentSummary, 'access'>;
type Workspace = Access & Pick<AgentSummary, 'workspacePath'>;

/**
 * Whether the agent works in a sandbox. The program asks only about what its sandbox forbids: with full access it would never
 * ask, so every level at which a person decides needs one.
 */
export const codexWorkspaceWrite = ({ access }: Access, approvalMode: ApprovalMode): boolean =>
  access === 'workspace' || approvalMode !== 'full';

/** The folders in which a confined agent may write, beside the temporary ones. */
export const workspaceWritableRoots = ({ workspacePath }: Pick<Workspace, 'workspacePath'>, sharedRoot: string): string[] => [
  workspacePath,
  sharedRoot,
];

export const codexApprovalPolicy = (agent: Access, approvalMode: ApprovalMode): 'on-request' | 'never' =>
  codexWorkspaceWrite(agent, approvalMode) ? 'on-request' : 'never';

export const codexSandboxMode = (agent: Access, approvalMode: ApprovalMode): 'workspace-write' | 'danger-full-access' =>
  codexWorkspaceWrite(agent, approvalMode) ? 'workspace-write' : 'danger-full-access';

export type CodexSandboxPolicy =
  | { readonly type: 'dangerFullAccess' }
  | {
      readonly type: 'workspaceWrite';
      readonly writableRoots: readonly string[];
      readonly networkAccess: true;
      readonly excludeTmpdirEnvVar: false;
      readonly excludeSlashTmp: false;
    };
/** Holds for the turn that it is sent with and for those after it. */
export const codexSandboxPolicy = (agent: Workspace, sharedRoot: string, approvalMode: ApprovalMode): CodexSandboxPolicy =>
  codexWorkspaceWrite(agent, approvalMode)
    ? {
        type: 'workspaceWrite',
        writableRoots: workspaceWritableRoots(agent, sharedRoot),
        networkAccess: true,
        excludeTmpdirEnvVar: false,
        excludeSlashTmp: false,
      }
    : { type: 'dangerFullAccess' };

/** Some accounts leave the review to the program unless they are told otherwise. */
export const codexApprovalsReviewer = (approvalMode: ApprovalMode): 'auto_review' | 'user' =>
  approvalMode === 'approve-for-me' ? 'auto_review' : 'user';

/** Its sandbox for Windows was never tried with places that are closed by name. */
const canClosePlaces = process.platform !== 'win32';

/** The fields of a turn start that say how far the agent reaches. The program refuses a policy and a profile together. */
export const codexTurnReach = (agent: Workspace, sharedRoot: string, approvalMode: ApprovalMode, isServer: boolean) => {
  const approvalsReviewer = codexApprovalsReviewer(approvalMode);
  if (isServer) return { approvalsReviewer, permissions: CODEX_SERVER_PROFILE };
  if (canClosePlaces && codexWorkspaceWrite(agent, approvalMode)) {
    return { approvalsReviewer, permissions: CODEX_PERSONAL_PROFILE };
  }
  return { approvalsReviewer, sandboxPolicy: codexSandboxPolicy(agent, sharedRoot, approvalMode) };
};

/** Null ends a faster tier of an earlier turn. */
export const codexServiceTier = (
  { fastMode, provider, model }: Pick<AgentSummary, 'fastMode' | 'provider' | 'model'>,
  models: readonly AgentModelOption[],
): { readonly serviceTier: string | null } => {
  const option = fastMode ? models.find((candidate) => candidate.provider === provider && candidate.id === model) : undefined;
  return { serviceTier: option?.fastServiceTier ?? null };
};

/** Another model of the same program can offer other settings. */
export const providerIdentity = ({ provider, model }: Pick<AgentSummary, 'provider' | 'model'>): string => `${provider}:${model}`;

/** What the person chose among the settings that the agent's program offers with its model. */
export const sessionSettingsOverrides = (
  agent: Pick<AgentSummary, 'provider' | 'model' | 'sessionSettingOverrides'>,
): Readonly<Record<string, SessionSettingValue>> => ownValue(agent.sessionSettingOverrides ?? {}, providerIdentity(agent)) ?? {};

/** Whether the agent is really kept to its workspace. */
export const workspaceAccessEnforced = ({ access, provider }: Access & Pick<AgentSummary, 'provider'>): boolean =>
  access === 'workspace' && isProviderId(provider) && agentProviderDescriptor(provider).workspaceEnforcement !== 'none';
