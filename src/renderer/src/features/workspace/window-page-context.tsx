import type { SettingsMounts } from '@tevu/ui/features/settings/settings-dialog-shell.tsx';
import { batch, createSignal } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';

export const AGENTS_PAGE = 'agents';
export const SETTINGS_PAGE = 'settings';

/** The settings of the person, or those of a server. */
export type SettingsKind = 'personal' | 'server';

/** Which page the window shows, by the id that its `*.window-page.ts` gives it. */
const windowPage = createSimpleContext({
  name: 'WindowPage',
  init: () => {
    const [page, setPage] = createSignal(AGENTS_PAGE);
    const [kind, setKind] = createSignal<SettingsKind>('personal');
    const [settingsMounts, setSettingsMounts] = createSignal<SettingsMounts | null>(null);
    const settingsKind = (): SettingsKind | null => (page() === SETTINGS_PAGE ? kind() : null);
    return {
      page,
      showPage: (id: string): void => void setPage(id),
      showAgents: (): void => void setPage(AGENTS_PAGE),
      /** Null while another page shows. Open settings with `openAppSettings` or `openServerSettings`. */
      settingsKind,
      showSettings: (shown: SettingsKind): void =>
        batch(() => {
          setKind(shown);
          setPage(SETTINGS_PAGE);
        }),
      setSettingsMounts,
      settingsPlacement: (wanted: SettingsKind): SettingsMounts | null => (settingsKind() === wanted ? settingsMounts() : null),
    };
  },
});
export const WindowPageProvider = windowPage.provider;
export const useWindowPage = windowPage.use;
