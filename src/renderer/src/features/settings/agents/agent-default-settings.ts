/** Settings that an agent can have for itself, and otherwise takes from the application. */
import type { AgentDefaults } from '@tevu/contracts/agents';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';
import type { GeneralSettings } from '../general-settings.ts';
import type { SettingsSearchRow } from '../tabs/settings-tabs.ts';

// TODO(local-api): whether scripts of this computer may use the agents.
export const AGENT_DEFAULT_SETTINGS = [
  { key: 'busyMessageMode', title: 'agentSettings.busyMessage.title' },
  { key: 'quickAcknowledgement', title: 'agentSettings.quickAcknowledgement.title' },
  { key: 'allowNewChat', title: 'agentSettings.agentNewChat.title' },
] as const satisfies readonly { key: keyof AgentDefaults | 'busyMessageMode'; title: MessageKey }[];
export type AgentDefaultKey = (typeof AGENT_DEFAULT_SETTINGS)[number]['key'];

export const AGENT_ROWS: readonly SettingsSearchRow[] = [
  ...AGENT_DEFAULT_SETTINGS.map(({ title }) => ({ titleKey: title, anchor: title })),
  {
    titleKey: 'settings.agentQuestions.title',
    descriptionKey: 'settings.agentQuestions.description',
    anchor: 'settings.agentQuestions.title',
  },
];

export const AGENT_CHOICES = ['default', 'on', 'off'] as const;
export type AgentDefaultChoice = (typeof AGENT_CHOICES)[number];

type Switches = Partial<Pick<AgentProfile, AgentDefaultKey>>;

/** On is to steer, for messages that come while an agent works. */
export const agentDefaultChoice = (agent: Switches, key: AgentDefaultKey): AgentDefaultChoice => {
  const value = agent[key];
  if (value === undefined) return 'default';
  return value === true || value === 'steer' ? 'on' : 'off';
};
export const defaultOn = (settings: Pick<GeneralSettings, 'agentDefaults' | 'busyMessageMode'>, key: AgentDefaultKey): boolean =>
  key === 'busyMessageMode' ? settings.busyMessageMode === 'steer' : settings.agentDefaults[key];

/** Null: as in the application. */
export const changeFor = (key: AgentDefaultKey, choice: AgentDefaultChoice) => {
  const isOn = choice === 'on';
  const value = key === 'busyMessageMode' ? (isOn ? 'steer' : 'queue') : isOn;
  return { [key]: choice === 'default' ? null : value };
};
