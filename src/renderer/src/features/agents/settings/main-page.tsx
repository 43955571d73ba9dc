/*
 * Draws the first page of an agent's settings: its identity and instructions, what it runs on, and
 * rows that lead to further pages. Fields show the text held by the shared settings object and
 * pass each key to it; leaving a field saves it. That object outlives this page, so words typed
 * but not yet saved are still there after a visit to another page. Links from other features are
 * found through `agentLinks` and drawn in two groups.
 */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { Badge } from '@tevu/ui/badge.tsx';
import { SettingsField, SettingsLinkGroup, SettingsLinkRow } from '@tevu/ui/features/settings/settings-panel.tsx';
import { BellIcon, ShieldIcon, SlidersHorizontalIcon } from '@tevu/ui/icon.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { SwitchField } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Textarea } from '@tevu/ui/textarea.tsx';
import { Show } from 'solid-js';
import { PluggedParts } from '../../../plugged-parts.tsx';
import { providersPort } from '../../../ports.ts';
import { APPROVAL_LEVEL_LABEL } from '../../conversation/cards/approval/command-approval-card.tsx';
import { useAgents } from '../../workspace/agents-context.tsx';
import { InstructionsLimit, instructionsTooLong } from '../instructions-limit.tsx';
import { ProviderModelPicker } from '../picker/provider-model-picker.tsx';
import { agentLinks } from './agent-links.ts';
import { useAgentSettings } from './agent-settings.ts';
import { AvatarSetting } from './avatar/avatar-setting.tsx';
import { BackupModelsRow } from './backup-models-page.tsx';
import { SessionSettings } from './session-settings.tsx';

/** What the agent runs on. */
const Brain = () => {
  const { t } = useText();
  const { agentStatus, modelOptions } = useAgents();
  const { agent, runtime } = useAgentSettings();
  // Undefined until the models are known; the picker gets an empty list meanwhile.
  const options = () => modelOptions() ?? [];
  return (
    <SettingsField label={t('agentSettings.groups.brain')}>
      <ProviderModelPicker
        provider={runtime.value().provider}
        model={runtime.value().model}
        providerAccountId={runtime.value().providerAccountId}
        reasoningEffort={runtime.value().reasoningEffort}
        fastMode={agent.fastMode}
        modelOptions={options()}
        agentStatus={agentStatus()}
        onChange={(model, provider, providerAccountId) => {
          // Provider and id must both match, as the same model id may be listed under more than
          // one provider.
          const option = options().find((one) => one.provider === provider && one.id === model);
          // The effort in use is kept if the new model supports it, else that model's default
          // takes its place. With A and B supported and B the default, A stays A while C becomes
          // B.
          const { reasoningEffort: effort } = runtime.value();
          // A model that is not listed changes nothing, for its supported efforts are not known.
          if (!option) return;
          // All parts go in one change, so the agent is never stored with a new model and an
          // effort it lacks. A missing account is left out here and saved as null, so the account
          // of the former provider is not carried over. A change of effort alone spreads the
          // current value instead and keeps the rest.
          runtime.change({
            provider,
            model,
            reasoningEffort: option.supportedReasoningEfforts.includes(effort) ? effort : option.defaultReasoningEffort,
            ...(providerAccountId !== undefined && { providerAccountId }),
          });
        }}
        onReasoningEffortChange={(reasoningEffort) => runtime.change({ ...runtime.value(), reasoningEffort })}
        onConnectProvider={(provider) => providersPort().connectProvider(provider)}
      />
    </SettingsField>
  );
};

export const MainPage = () => {
  const { t } = useText();
  // `approvalMode` is undefined until the host has told it, and its row shows no value until then
  // instead of guessing one. The level 'full' gets a warning badge, other levels plain text. A
  // name of blanks only is marked invalid while it is typed; a title may be empty.
  const { approvalMode, instructions, name, notifications, openPage, title } = useAgentSettings();
  // Keeps the order of `agentLinks` within a group. It is asked for the length first, so that a
  // group without links leaves no bare heading behind.
  const links = (group: 'uses' | 'does') => agentLinks.filter((link) => link.group === group);
  // Rows that open a page carry its name in `data-page`, by which the pane finds them to give the
  // focus back. A new row of this kind needs the attribute too, with the same name it passes to
  // `openPage`.
  return (
    <>
      <div class="agent-settings-identity">
        <AvatarSetting />
        <SettingsField label={t('agentSettings.name')}>
          <Input
            aria-label={t('agentSettings.nameLabel')}
            maxLength={INPUT_LIMITS.agentName}
            value={name.text()}
            invalid={name.text().trim() === ''}
            onInput={(event) => name.type(event.target.value)}
            onBlur={name.save}
          />
        </SettingsField>
      </div>
      <SettingsField label={t('agentSettings.agentTitle')}>
        <Input
          aria-label={t('agentSettings.agentTitleLabel')}
          placeholder={t('agentSettings.agentTitlePlaceholder')}
          maxLength={INPUT_LIMITS.agentTitle}
          value={title.text()}
          onInput={(event) => title.type(event.target.value)}
          onBlur={title.save}
        />
      </SettingsField>
      <SettingsField label={t('agentSettings.instructions')}>
        {/* TODO(voice): dictation into this field. */}
        <Textarea
          rows={5}
          aria-label={t('agentSettings.instructionsLabel')}
          placeholder={t('agentSettings.instructionsPlaceholder')}
          value={instructions.text()}
          invalid={instructionsTooLong(instructions.text())}
          onInput={(event) => instructions.type(event.target.value)}
          onBlur={instructions.save}
        />
        <InstructionsLimit text={instructions.text()} />
      </SettingsField>
      <Brain />
      <SettingsLinkGroup>
        <BackupModelsRow />
      </SettingsLinkGroup>
      <SessionSettings />
      <Show when={links('uses').length > 0}>
        <SettingsLinkGroup title={t('agentSettings.groups.uses')}>
          <PluggedParts plugs={links('uses')} given={{}} />
        </SettingsLinkGroup>
      </Show>
      <Show when={links('does').length > 0}>
        <SettingsLinkGroup title={t('agentSettings.groups.does')}>
          <PluggedParts plugs={links('does')} given={{}} />
        </SettingsLinkGroup>
      </Show>
      <SettingsLinkGroup title={t('agentSettings.groups.rules')}>
        <SettingsLinkRow
          icon={<ShieldIcon />}
          label={t('agentSettings.permissions.title')}
          value={
            <Show when={approvalMode.value()}>
              {(mode) => (
                <Show when={mode() === 'full'} fallback={t(APPROVAL_LEVEL_LABEL[mode()])}>
                  <Badge variant="warning-light">{t('agentSettings.approval.full')}</Badge>
                </Show>
              )}
            </Show>
          }
          ref={(row) => row.setAttribute('data-page', 'permissions')}
          onClick={() => openPage('permissions')}
        />
        <SwitchField
          media={<BellIcon />}
          label={t('agentSettings.notifications.title')}
          checked={notifications.value()}
          onChange={notifications.change}
        />
        <SettingsLinkRow
          icon={<SlidersHorizontalIcon />}
          label={t('agentSettings.advanced.title')}
          ref={(row) => row.setAttribute('data-page', 'advanced')}
          onClick={() => openPage('advanced')}
        />
      </SettingsLinkGroup>
    </>
  );
};
