import type { AgentUpdateRequest } from '@tevu/contracts/agent-requests';
import { QUESTION_AUTO_PICK_MINUTES } from '@tevu/contracts/prompts';
import { Button } from '@tevu/ui/button.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { ChevronDownIcon, ChevronRightIcon } from '@tevu/ui/icon.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemMedia, ItemTitle } from '@tevu/ui/item.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { SettingsSection } from '@tevu/ui/settings-section.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, For, onCleanup, Show } from 'solid-js';
import { createSetting } from '../../agents/settings/setting.ts';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';
import { useAgents } from '../../workspace/agents-context.tsx';
import { SettingsCard, SettingsRow, SettingsSelect, SettingsSwitch } from '../screen/settings-rows.tsx';
import { useSettingsScreen } from '../screen/settings-screen-context.ts';
import { useSettings } from '../settings-context.tsx';
import {
  AGENT_CHOICES,
  AGENT_DEFAULT_SETTINGS,
  AGENT_ROWS,
  type AgentDefaultChoice,
  type AgentDefaultKey,
  agentDefaultChoice,
  changeFor,
  defaultOn,
} from './agent-default-settings.ts';
import './settings-agents-tab.css';

/** So many faces stand in a row; the others are a number. */
const FACES = 4;

const useLabels = () => {
  const { t } = useText();
  const { generalSettings } = useSettings();
  const valueLabel = (key: AgentDefaultKey, isOn: boolean): string => {
    if (key === 'busyMessageMode') return t(isOn ? 'agentSettings.busyMessage.steer' : 'agentSettings.busyMessage.queue');
    return t(isOn ? 'settings.agentDefaults.on' : 'settings.agentDefaults.off');
  };
  const choiceLabel = (key: AgentDefaultKey, choice: AgentDefaultChoice): string => {
    if (choice !== 'default') return valueLabel(key, choice === 'on');
    const isOn = defaultOn(generalSettings(), key);
    if (key !== 'busyMessageMode') return t('settings.agentDefaults.followDefault', { value: valueLabel(key, isOn) });
    return t(isOn ? 'agentSettings.busyMessage.appDefaultSteer' : 'agentSettings.busyMessage.appDefaultQueue');
  };
  return { valueLabel, choiceLabel };
};

const AgentFaces = (props: { readonly agents: readonly AgentProfile[] }) => {
  const { t } = useText();
  return (
    <Show when={props.agents.length > 0}>
      {/* biome-ignore lint/a11y/useSemanticElements: the faces are one picture */}
      <span
        class="settings-agent-faces"
        role="group"
        aria-label={t('settings.agentDefaults.agentList', { names: props.agents.map(({ name }) => name).join(', ') })}
      >
        <For each={props.agents.slice(0, FACES)}>
          {(agent) => <AgentAvatar agent={agent} motion="idle" style={{ '--agent-avatar-size': '24px' }} />}
        </For>
        <Show when={props.agents.length > FACES}>
          <span>+{props.agents.length - FACES}</span>
        </Show>
      </span>
    </Show>
  );
};

const AgentChoice = (props: { readonly agent: AgentProfile; readonly setting: AgentDefaultKey }) => {
  const { t } = useText();
  const { choiceLabel } = useLabels();
  const { updateAgent } = useAgents();
  const choice = createSetting({
    stored: () => agentDefaultChoice(props.agent, props.setting),
    save: (next) => updateAgent(props.agent.id, changeFor(props.setting, next) as Omit<AgentUpdateRequest, 'agentId'>),
    onFailure: (error) => toast.error(t('agentSettings.saveFailed'), { error }),
  });
  return (
    <Item>
      <ItemMedia>
        <AgentAvatar agent={props.agent} />
      </ItemMedia>
      <ItemContent>
        <ItemTitle>{props.agent.name}</ItemTitle>
      </ItemContent>
      <ItemActions>
        <SettingsSelect
          label={props.agent.name}
          options={AGENT_CHOICES}
          value={choice.value()}
          textOf={(option) => choiceLabel(props.setting, option)}
          onChange={choice.change}
        />
      </ItemActions>
    </Item>
  );
};

/** One setting: what usually counts, and the agents that have it otherwise. */
const SettingPage = (props: { readonly setting: AgentDefaultKey }) => {
  const { t } = useText();
  const { agentList, updateAgent } = useAgents();
  const { generalSettings, updateGeneralSettings } = useSettings();
  const { choiceLabel, valueLabel } = useLabels();
  const change = (isOn: boolean): void => {
    const { agentDefaults } = generalSettings();
    void updateGeneralSettings(
      props.setting === 'busyMessageMode'
        ? { busyMessageMode: isOn ? 'steer' : 'queue' }
        : { agentDefaults: { ...agentDefaults, [props.setting]: isOn } },
    );
  };
  const setAll = async (choice: AgentDefaultChoice): Promise<void> => {
    const changes = changeFor(props.setting, choice) as Omit<AgentUpdateRequest, 'agentId'>;
    const others = agentList().filter((agent) => agentDefaultChoice(agent, props.setting) !== choice);
    const results = await Promise.allSettled(others.map(({ id }) => updateAgent(id, changes)));
    const failed = results.find((result) => result.status === 'rejected');
    if (failed) toast.error(t('agentSettings.saveFailed'), { error: failed.reason });
  };
  return (
    <>
      <SettingsCard>
        <Item>
          <ItemContent>
            <ItemTitle>{t('settings.agentDefaults.usually')}</ItemTitle>
          </ItemContent>
          <ItemActions>
            <SettingsSelect
              label={t('settings.agentDefaults.usually')}
              options={['on', 'off'] as const}
              value={defaultOn(generalSettings(), props.setting) ? 'on' : 'off'}
              textOf={(option) => valueLabel(props.setting, option === 'on')}
              onChange={(option) => change(option === 'on')}
            />
          </ItemActions>
        </Item>
      </SettingsCard>
      <Show when={agentList().length > 0}>
        <SettingsSection
          title={t('settings.agentDefaults.each')}
          actions={
            <DropdownMenu placement="bottom-end">
              <DropdownMenu.Trigger as={Button} variant="ghost" size="sm">
                {t('settings.agentDefaults.setAll')}
                <ChevronDownIcon />
              </DropdownMenu.Trigger>
              <DropdownMenu.Content>
                <For each={AGENT_CHOICES}>
                  {(choice) => (
                    <DropdownMenu.Item onSelect={() => void setAll(choice)}>
                      {choiceLabel(props.setting, choice)}
                    </DropdownMenu.Item>
                  )}
                </For>
              </DropdownMenu.Content>
            </DropdownMenu>
          }
        >
          <SettingsCard>
            <For each={agentList()}>{(agent) => <AgentChoice agent={agent} setting={props.setting} />}</For>
          </SettingsCard>
        </SettingsSection>
      </Show>
    </>
  );
};

/** What agents do when nobody answers their question. */
const Questions = () => {
  const { t, format } = useText();
  const { generalSettings, updateGeneralSettings } = useSettings();
  const questions = () => generalSettings().questionAutoPick;
  const [row] = AGENT_ROWS.slice(-1);
  return (
    <SettingsSection title={t('settings.agentQuestions.heading')}>
      <SettingsCard>
        <SettingsSwitch
          row={row!}
          checked={questions().enabled}
          onChange={(enabled) => void updateGeneralSettings({ questionAutoPick: { ...questions(), enabled } })}
        />
        <Show when={questions().enabled}>
          <SettingsRow row={{ titleKey: 'settings.agentQuestions.after' }}>
            <SettingsSelect
              label={t('settings.agentQuestions.after')}
              options={QUESTION_AUTO_PICK_MINUTES}
              value={questions().minutes}
              textOf={(minutes) => format.number(minutes, { style: 'unit', unit: 'minute', unitDisplay: 'long' })}
              onChange={(minutes) => void updateGeneralSettings({ questionAutoPick: { ...questions(), minutes } })}
            />
          </SettingsRow>
        </Show>
      </SettingsCard>
    </SettingsSection>
  );
};

/** What counts for agents that have no choice of their own. */
export const SettingsAgentsTab = () => {
  const { t } = useText();
  const { agentList } = useAgents();
  const { setCrumb } = useSettingsScreen();
  const { generalSettings } = useSettings();
  const { valueLabel } = useLabels();
  const [open, setOpen] = createSignal<AgentDefaultKey | null>(null);
  const openSetting = (key: AgentDefaultKey, title: string): void => {
    setOpen(key);
    setCrumb({
      title,
      back: () => {
        setOpen(null);
        setCrumb(null);
      },
    });
  };
  onCleanup(() => setCrumb(null));
  const withIt = (key: AgentDefaultKey): readonly AgentProfile[] =>
    agentList().filter((agent) => {
      const choice = agentDefaultChoice(agent, key);
      return choice === 'default' ? defaultOn(generalSettings(), key) : choice === 'on';
    });
  return (
    <Show
      when={open()}
      keyed
      fallback={
        <>
          <SettingsCard>
            <For each={AGENT_DEFAULT_SETTINGS}>
              {({ key, title }) => (
                <div data-settings-row={title}>
                  <Item
                    as="button"
                    aria-label={t('settings.agentDefaults.open', { name: t(title) })}
                    data-sound-navigate=""
                    onClick={() => openSetting(key, t(title))}
                  >
                    <ItemContent>
                      <ItemTitle>{t(title)}</ItemTitle>
                      <ItemDescription>
                        {t('settings.agentDefaults.value', { value: valueLabel(key, defaultOn(generalSettings(), key)) })}
                      </ItemDescription>
                    </ItemContent>
                    <ItemActions>
                      <AgentFaces agents={withIt(key)} />
                      <Show when={agentList().length > 0}>
                        <span>
                          {t('settings.agentDefaults.count', {
                            on: String(withIt(key).length),
                            total: String(agentList().length),
                          })}
                        </span>
                      </Show>
                      <ChevronRightIcon />
                    </ItemActions>
                  </Item>
                </div>
              )}
            </For>
          </SettingsCard>
          <Questions />
        </>
      }
    >
      {(key) => <SettingPage setting={key} />}
    </Show>
  );
};
