import { Show } from 'solid-js';
import { SettingsScreen } from '../settings/screen/settings-screen.tsx';
import { useServerSettings } from './server-settings-context.tsx';

/** The settings of one server. Those of another one are drawn anew. */
export const ServerSettingsModal = () => {
  const { serverSettingsRestoreTarget, serverSettingsSection, serverSettingsTargetId } = useServerSettings();
  return (
    <Show when={serverSettingsTargetId()} keyed>
      {(serverId) => (
        <SettingsScreen
          kind="server"
          class="server-settings-modal-shell"
          serverId={serverId}
          openTab={serverSettingsSection()}
          restoreFocusTarget={serverSettingsRestoreTarget()}
        />
      )}
    </Show>
  );
};
