import { agentProviderDescriptor, agentProviderName, type WorkspaceEnforcement } from '@tevu/contracts/agent-providers';
import { isProviderId } from '@tevu/contracts/agents';
import { APPROVAL_MODES, type ApprovalMode } from '@tevu/contracts/ipc-approvals';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Badge } from '@tevu/ui/badge.tsx';
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { Field } from '@tevu/ui/field.tsx';
import { RadioGroup, RadioGroupItem } from '@tevu/ui/radio-group.tsx';
import { SwitchField } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, Show } from 'solid-js';
import { APPROVAL_LEVEL_LABEL } from '../../conversation/cards/approval/command-approval-card.tsx';
import { StandingApprovalConfirmation } from '../../conversation/cards/approval/standing-approval-confirmation.tsx';
import { useTurns } from '../../conversation/turns-context.tsx';
import { serverSupportsCapability } from '../../servers/server-capabilities.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { useAgentSettings } from './agent-settings.ts';

const ENFORCEMENT_NOTES: Readonly<Partial<Record<WorkspaceEnforcement, MessageKey>>> = {
  'tool-sandbox': 'agentSettings.runtime.workspaceEnforcedClaude',
  'command-sandbox': 'agentSettings.runtime.workspaceEnforcedCommand',
  'confined-process': 'agentSettings.runtime.workspaceEnforcedProcess',
};

/** What the agent may do without asking, and where. */
export const PermissionsPage = () => {
  const { t } = useText();
  const turns = useTurns();
  const { activeServer } = useServers();
  const { access, agent, approvalMode, runtime } = useAgentSettings();
  const [isConfirmingFull, setConfirmingFull] = createSignal(false);
  const [isConfirmingReach, setConfirmingReach] = createSignal(false);

  const provider = () => {
    const id = runtime.value().provider;
    return isProviderId(id) ? agentProviderDescriptor(id) : null;
  };
  const providerName = (): string => agentProviderName(runtime.value().provider);

  /** Why a level cannot be chosen; null for one that can. */
  const obstacleTo = (mode: ApprovalMode): string | null => {
    const reviewer = provider()?.approvalReviewer;
    if (mode === 'approve-for-me' && reviewer !== undefined && reviewer !== 'approves') {
      return t(reviewer === 'refuses' ? 'agentSettings.approval.reviewerRefuses' : 'agentSettings.approval.unsupported', {
        provider: providerName(),
      });
    }
    const isOld = !serverSupportsCapability(activeServer(), 'agent-approval-modes-v1');
    if (isOld && mode !== 'ask' && mode !== 'full') {
      return t('agentSettings.approval.hostUnsupported', { server: activeServer()?.name ?? '' });
    }
    return null;
  };
  const noteOf = (mode: ApprovalMode): string => {
    if (mode === 'approve-for-me') return t('agentSettings.approval.approveForMeNote', { provider: providerName() });
    if (mode === 'full') return t('agentSettings.approval.fullNote');
    if (mode === 'auto-edits') return t('agentSettings.approval.autoEditsNote');
    if (provider()?.id === 'grok') return t('agentSettings.approval.askNoteGrok');
    return t(provider()?.id === 'opencode' ? 'agentSettings.approval.askNoteOpenCode' : 'agentSettings.approval.askNote');
  };
  const choose = (mode: ApprovalMode): void => {
    if (mode === approvalMode.value()) return;
    if (mode === 'full') setConfirmingFull(true);
    else approvalMode.change(mode);
  };
  const workspaceNote = (): string => {
    if (access.value() !== 'workspace') return t('agentSettings.runtime.fullAccessNote');
    const enforcement = ENFORCEMENT_NOTES[provider()?.workspaceEnforcement ?? 'none'];
    return [
      t('agentSettings.runtime.workspaceNote'),
      ...(enforcement ? [t(enforcement, { provider: providerName() })] : []),
    ].join(' ');
  };

  return (
    <>
      <Field label={t('agentSettings.approval.title')}>
        <RadioGroup
          class="agent-settings-levels"
          value={approvalMode.value() ?? ''}
          disabled={approvalMode.value() === undefined}
          onChange={(mode) => choose(mode as ApprovalMode)}
        >
          <For each={APPROVAL_MODES}>
            {(mode) => (
              <RadioGroupItem
                value={mode}
                disabled={obstacleTo(mode) !== null}
                label={
                  <>
                    {t(APPROVAL_LEVEL_LABEL[mode])}
                    <Show when={mode === 'full'}>
                      {' '}
                      <Badge variant="warning-light">{t('agentSettings.approval.risky')}</Badge>
                    </Show>
                  </>
                }
                description={obstacleTo(mode) ?? noteOf(mode)}
              />
            )}
          </For>
        </RadioGroup>
      </Field>
      <Show when={turns.activeTurns[agent.id] !== undefined}>
        <p class="agent-settings-note">{t('agentSettings.approval.appliesNext', { name: agent.name })}</p>
      </Show>
      <SwitchField
        label={t('agentSettings.workspace.title')}
        description={workspaceNote()}
        checked={access.value() === 'workspace'}
        disabled={access.value() === undefined}
        onChange={(isOn) => (isOn ? access.change('workspace') : setConfirmingReach(true))}
      />
      {/* TODO(computer-use): whether the agent sees the screen and uses mouse and keyboard. */}
      {/* TODO(local-api): whether scripts of this computer may use the agent. */}
      <StandingApprovalConfirmation
        open={isConfirmingFull()}
        level="full"
        agentName={agent.name}
        onCancel={() => setConfirmingFull(false)}
        onConfirm={() => {
          approvalMode.change('full');
          setConfirmingFull(false);
        }}
      />
      <ConfirmDialog
        open={isConfirmingReach()}
        tone="destructive"
        initialFocus="cancel"
        title={t('agentSettings.workspace.confirmTitle', { name: agent.name })}
        description={t('agentSettings.runtime.fullAccessNote')}
        confirmLabel={t('agentSettings.workspace.confirm')}
        onCancel={() => setConfirmingReach(false)}
        onConfirm={() => {
          access.change('full');
          setConfirmingReach(false);
        }}
      />
    </>
  );
};
