import { SettingsIcon } from '@tevu/ui/icon.tsx';
import { lazy } from 'solid-js';
import type { SidePane } from '../../conversation/panel/side-panes.ts';

export default {
  id: 'settings',
  order: 10,
  title: 'agentSettings.title',
  icon: SettingsIcon,
  content: lazy(async () => ({ default: (await import('./agent-settings-pane.tsx')).AgentSettingsPane })),
} satisfies SidePane;
