import { BotIcon } from '@tevu/ui/icon.tsx';
import { lazy } from 'solid-js';
import type { SettingsTab } from '../tabs/settings-tabs.ts';
import { AGENT_ROWS } from './agent-default-settings.ts';

export default {
  id: 'agents',
  order: 30,
  kind: 'personal',
  title: 'settings.agentDefaults.title',
  description: 'settings.agentDefaults.description',
  icon: BotIcon,
  content: lazy(async () => ({ default: (await import('./settings-agents-tab.tsx')).SettingsAgentsTab })),
  rows: AGENT_ROWS,
} satisfies SettingsTab;
