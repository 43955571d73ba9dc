import { type Accessor, createContext, useContext } from 'solid-js';
import type { SettingsKind } from '../../workspace/window-page-context.tsx';

/** A page that a tab has opened under itself. */
export interface SettingsCrumb {
  readonly title: string;
  /** To the tab's first page. */
  readonly back: () => void;
}

/** What surrounds the tabs of a settings screen. */
export interface SettingsScreenState {
  readonly kind: SettingsKind;
  /** Whose settings they are; null for the person's own. */
  readonly serverId: Accessor<string | null>;
  /** Menus and select lists belong into it. */
  readonly selectMount: Accessor<HTMLElement | undefined>;
  /** Adds a part to the title. Null once the tab shows its first page again. */
  readonly setCrumb: (crumb: SettingsCrumb | null) => void;
  /** Under the tab, for a `SettingsSaveBar`. */
  readonly footer: Accessor<HTMLElement | undefined>;
  /** Opens another tab of the same screen. */
  readonly openTab: (id: string) => void;
}

const SettingsScreenContext = createContext<SettingsScreenState>();
export const SettingsScreenProvider = SettingsScreenContext.Provider;
export const useSettingsScreen = (): SettingsScreenState => {
  const state = useContext(SettingsScreenContext);
  if (!state) throw new Error('A settings tab is drawn outside a settings screen.');
  return state;
};
