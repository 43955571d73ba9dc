import type { ChatWindowTarget } from '@tevu/contracts/app-records';
import type { ParentProps } from 'solid-js';
import { AuthProvider } from './features/account/auth-context.tsx';
import { ComposersProvider } from './features/composer/composers-context.tsx';
import { UiErrorsProvider } from './features/conversation/ui-errors-context.tsx';
import { SetupProvider } from './features/onboarding/setup-context.tsx';
import { ServerSettingsProvider } from './features/servers/server-settings-context.tsx';
import { ServersProvider } from './features/servers/servers-context.tsx';
import { SettingsProvider } from './features/settings/settings-context.tsx';
import { PlatformProvider } from './features/window/platform-context.tsx';
import { ServerSwitchProvider } from './features/window/server-switch-context.tsx';
import { LayoutProvider } from './features/workspace/layout-context.tsx';
import { WindowPageProvider } from './features/workspace/window-page-context.tsx';
import { I18nProvider } from './i18n-context.tsx';
import { nestedProviders } from './nested-providers.tsx';
import { appPort } from './ports.ts';

export interface WindowProps {
  /** The page is a picture of itself: nothing in it works. */
  readonly landingPreview?: boolean;
  /** Messages between the members of a team are offered. */
  readonly peopleEnabled?: boolean;
  /** The one chat that the window is for. */
  readonly chatWindow?: ChatWindowTarget | null;
}

/**
 * What lives as long as the window, whichever server it shows, in the order of its needs. RemoteDesktop, Friends and Customize will
 * stand at the end.
 */
const WindowProviders = nestedProviders([
  AuthProvider,
  ServersProvider,
  SetupProvider,
  WindowPageProvider,
  SettingsProvider,
  ServerSwitchProvider,
  LayoutProvider,
  UiErrorsProvider,
  ComposersProvider,
  ServerSettingsProvider,
]);

export const AppProviders = (props: ParentProps<WindowProps>) => (
  <I18nProvider port={appPort()}>
    <PlatformProvider landingPreview={props.landingPreview} peopleEnabled={props.peopleEnabled} chatWindow={props.chatWindow}>
      <WindowProviders>{props.children}</WindowProviders>
    </PlatformProvider>
  </I18nProvider>
);
