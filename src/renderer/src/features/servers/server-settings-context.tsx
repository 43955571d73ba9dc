import type { ServerSummary } from '@tevu/contracts/servers';
import { createSignal } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';
import { useWindowPage } from '../workspace/window-page-context.tsx';
import { useServers } from './servers-context.tsx';

const serverSettings = createSimpleContext({
  name: 'ServerSettings',
  init: () => {
    const { servers } = useServers();
    const { settingsKind, showSettings } = useWindowPage();
    const [serverSettingsTargetId, setTargetId] = createSignal<string | null>(null);
    const [serverSettingsSection, setSection] = createSignal<string | null>(null);
    const [serverSettingsRestoreTarget, setRestoreTarget] = createSignal<HTMLElement | null>(null);
    return {
      serverSettingsOpen: (): boolean => settingsKind() === 'server',
      serverSettingsTargetId,
      /** Undefined once it has left the list. */
      serverSettingsTarget: (): ServerSummary | undefined => servers().find(({ id }) => id === serverSettingsTargetId()),
      /** The tab that was asked for. */
      serverSettingsSection,
      serverSettingsRestoreTarget,
      /** The element that asked gets the focus back when the settings close. */
      openServerSettings: (serverId: string, restoreTarget: HTMLElement | null, section: string | null = null): void => {
        setRestoreTarget(restoreTarget);
        setTargetId(serverId);
        setSection(section);
        showSettings('server');
      },
    };
  },
});
export const ServerSettingsProvider = serverSettings.provider;
export const useServerSettings = serverSettings.use;
