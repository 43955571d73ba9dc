import type { Accessor } from 'solid-js';
import type { SettingsKind } from '../../workspace/window-page-context.tsx';
import { type SettingsTab, settingsTabs } from './settings-tabs.ts';

/** The tabs that there are at the moment. To be called inside a server scope. */
export const useShownTabs = (kind: SettingsKind): Accessor<readonly SettingsTab[]> => {
  const tabs = settingsTabs.filter((tab) => tab.kind === kind).map((tab) => ({ tab, isShown: tab.useShown?.() ?? (() => true) }));
  return () => tabs.filter(({ isShown }) => isShown()).map(({ tab }) => tab);
};
