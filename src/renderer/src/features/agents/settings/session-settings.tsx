import type { AgentSessionSettings, SessionSettingOption, SessionSettingValue } from '@tevu/contracts/agents';
import { Button } from '@tevu/ui/button.tsx';
import { SettingsField, SettingsLinkGroup } from '@tevu/ui/features/settings/settings-panel.tsx';
import { Select } from '@tevu/ui/select.tsx';
import { SwitchField } from '@tevu/ui/switch.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createSignal, Index, on, onCleanup, Show } from 'solid-js';
import { conversationPort } from '../../../ports.ts';
import { useAgentEvents } from '../../conversation/agent-events-context.tsx';
import { useChatView } from '../../conversation/timeline/chat-view.ts';
import { useTurns } from '../../conversation/turns-context.tsx';
import { useAgentSettings } from './agent-settings.ts';

interface SettingProps {
  readonly option: SessionSettingOption;
  /** What the person chose; the program's own value otherwise. */
  readonly value: SessionSettingValue;
  readonly onChange: (value: SessionSettingValue) => void;
}

const Setting = (props: SettingProps) => {
  const choices = () => (props.option.type === 'select' ? props.option.options : []);
  return (
    <Show
      when={props.option.type === 'select'}
      fallback={
        <SwitchField
          label={props.option.name}
          description={props.option.description}
          checked={props.value === true}
          onChange={props.onChange}
        />
      }
    >
      <SettingsField label={props.option.name}>
        <Select
          options={choices()}
          optionValue="value"
          optionTextValue="name"
          value={choices().find(({ value }) => value === props.value) ?? null}
          onChange={(choice) => void (choice && choice.value !== props.value && props.onChange(choice.value))}
        />
      </SettingsField>
    </Show>
  );
};

/** What the agent's program offers by itself, besides model and effort. Another model can offer something else. */
export const SessionSettings = () => {
  const { t } = useText();
  const turns = useTurns();
  const { onAgentEvent } = useAgentEvents();
  const { target } = useChatView();
  const { agent, tellFailure } = useAgentSettings();
  const [settings, setSettings] = createSignal<AgentSessionSettings | null>(null);
  let latest = 0;
  /** Only the newest answer counts. */
  const take = async (answer: Promise<AgentSessionSettings>): Promise<void> => {
    latest += 1;
    const mine = latest;
    try {
      const given = await answer;
      if (mine === latest) setSettings(given);
    } catch (failure) {
      if (mine === latest) tellFailure(failure);
    }
  };
  const read = (): void => void take(conversationPort().agent.readAgentSessionSettings(agent.id, target.serverId));
  const change = (settingId: string, value: SessionSettingValue): void =>
    void take(conversationPort().agent.setAgentSessionSetting({ agentId: agent.id, settingId, value }, target.serverId));
  const reset = async (): Promise<void> => {
    for (const settingId of Object.keys(settings()?.overrides ?? {})) {
      await take(conversationPort().agent.resetAgentSessionSetting({ agentId: agent.id, settingId }, target.serverId));
    }
  };
  createEffect(
    on(
      () => `${agent.provider}:${agent.model}`,
      () => {
        setSettings(null);
        read();
      },
    ),
  );
  // The first turn opens the session, and each one brings it to what was chosen.
  createEffect(on(() => turns.activeTurns[agent.id] === undefined, read, { defer: true }));
  onAgentEvent('agent-session-settings-changed', ({ agentId }) => void (agentId === agent.id && read()));
  onCleanup(() => {
    latest += 1;
  });

  const hasOverrides = () => Object.keys(settings()?.overrides ?? {}).length > 0;
  return (
    <Show when={settings() && (settings()!.options.length > 0 || hasOverrides())}>
      <SettingsLinkGroup class="agent-settings-program" title={t('agentSettings.session.title')}>
        <Index each={settings()?.options}>
          {(option) => (
            <Setting
              option={option()}
              value={settings()?.overrides[option().id] ?? option().currentValue}
              onChange={(value) => change(option().id, value)}
            />
          )}
        </Index>
        <Show when={settings()?.pending}>
          <p class="agent-settings-note">{t('agentSettings.session.pending')}</p>
        </Show>
        <Show when={hasOverrides()}>
          <Button variant="outline" size="sm" onClick={() => void reset()}>
            {t('agentSettings.session.reset')}
          </Button>
        </Show>
      </SettingsLinkGroup>
    </Show>
  );
};
