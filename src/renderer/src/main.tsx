import { chatWindowTarget } from '@tevu/contracts/chat-window-address';
import '@tevu/ui/base.css';
import { loadLanguage } from '@tevu/i18n/catalogues';
import { resolveLocale } from '@tevu/i18n/languages';
import { installPointerFocusGuard } from '@tevu/ui/pointer-focus.ts';
import { render } from 'solid-js/web';
import { App } from './app.tsx';
import { syncAppearance } from './appearance.ts';
import { installUiClickReporting } from './features/usage-stats/usage-stats-port.ts';
import { migrateLegacyStorageKeys } from './features/workspace/legacy-storage-keys.ts';
import { appPort } from './ports.ts';
import { startActionSounds } from './sounds/action-sounds.ts';
import { followSoundPreferences } from './sounds/sound-preferences.ts';

try {
  migrateLegacyStorageKeys(localStorage);
} catch {
  // There is no room for the copies: the next start tries again.
}

const chatWindow = chatWindowTarget(location.search);
syncAppearance(appPort(), { windowGlass: chatWindow === null });
followSoundPreferences();
startActionSounds();
installUiClickReporting();
installPointerFocusGuard();
await loadLanguage(resolveLocale('system', navigator.language)).catch(() => {});
render(() => <App peopleEnabled chatWindow={chatWindow} />, document.body);
