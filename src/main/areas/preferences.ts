import { createPreferences, type Preferences } from '../../backend/core/preferences/preferences.ts';
import type { Application, Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly preferences: Preferences;
  }
}

export const builders = {
  preferences: ({ folders, services }) =>
    createPreferences({
      userDataPath: folders.userData,
      systemLocale: Intl.DateTimeFormat().resolvedOptions().locale,
      // the desktop behind a window can be neither shown nor blurred
      supportsTransparentWindow: false,
      agentIds: () => services.agents.store.list().map(({ id }) => id),
    }),
} satisfies Builders;

/** Every window follows a change, also one that was made in another window or by an agent. */
export const register = ({ events, services }: Application): void => {
  const { appearance, approvalAutomation, interfaceSize, language } = services.preferences;
  appearance.subscribe((preference) => events.send('app', 'appAppearancePreference', preference));
  approvalAutomation.subscribe((preference) => events.send('app', 'approvalAutomation', preference));
  interfaceSize.subscribe((preference) => events.send('app', 'appInterfaceSizePreference', preference));
  language.subscribe((preference) => events.send('app', 'appLanguagePreference', preference));
};
