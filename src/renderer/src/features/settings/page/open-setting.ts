import type { ServerSummary } from '@tevu/contracts/servers';
import { useServerSettings } from '../../servers/server-settings-context.tsx';
import { useServers } from '../../servers/servers-context.tsx';
import type { SettingsKind } from '../../workspace/window-page-context.tsx';
import { useSettings } from '../settings-context.tsx';
import { revealRow } from './reveal-row.ts';
import type { FoundRow } from './settings-search.ts';

/** The ways into the settings of the person, and of the server whose settings were shown last. */
export const useOpenSetting = () => {
  const { activeServer } = useServers();
  const { openAppSettings } = useSettings();
  const { openServerSettings, serverSettingsTarget } = useServerSettings();
  const settingsServer = (): ServerSummary | undefined => serverSettingsTarget() ?? activeServer();
  const openSettings = (kind: SettingsKind, tab: string | null = null): void => {
    const server = settingsServer();
    if (kind === 'personal') openAppSettings(null, tab);
    else if (server) openServerSettings(server.id, null, tab);
  };
  return {
    settingsServer,
    openSettings,
    openSetting: (row: FoundRow): void => {
      // A request for the tab that was asked for before must count again.
      openSettings(row.tab.kind);
      openSettings(row.tab.kind, row.tab.id);
      revealRow(row);
    },
  };
};
