/*
 * Passes the person's stored answer about usage statistics on to the analytics object that the
 * window shares. An effect reruns when the answer, the account, the app info, the setup state or
 * the central sign-in changes. It hands over the consent and the user first, and reports events
 * only when everything else is loaded and analytics is configured. The opening is handled at most
 * once per loaded page, because its flag lives in the module and not in the choice.
 */
import { boolean, nullable } from '@tevu/contracts/decoder-kit';
import { type Accessor, createEffect, untrack } from 'solid-js';
import { desktopAnalytics } from '../../analytics/desktop-analytics.ts';
import { useAuth } from '../account/auth-context.tsx';
import { useSetup } from '../onboarding/setup-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { createStoredValue } from '../workspace/stored-value.ts';

const VERSION_KEY = 'tevu:analytics-version';
/** The version that told of itself last, which is this one from now on. */
const exchangeVersion = (version: string): string | null => {
  // Storage that throws gives null, the same as a first start, so no update is reported then.
  try {
    const last = localStorage.getItem(VERSION_KEY);
    localStorage.setItem(VERSION_KEY, version);
    return last;
  } catch {
    return null;
  }
};

let hasOpened = false;

/** Whether the person lets the pages tell how they are used. Null until they decided: nothing is told then. */
export const createAnalyticsChoice = (): {
  readonly analyticsEnabled: Accessor<boolean | null>;
  readonly setAnalyticsEnabled: (enabled: boolean) => void;
} => {
  const { appInfo, appInfoLoadedFromHost, chatWindow, landingPreview } = usePlatform();
  const { centralAuth, signedInAccount } = useAuth();
  const { setupState } = useSetup();
  const choice = createStoredValue('tevu:analytics', nullable(boolean), null);
  createEffect(() => {
    const isEnabled = choice.value();
    // A refusal is false, not null, and goes on past this line, so that tracking is switched off
    // as well.
    if (isEnabled === null || landingPreview) return;
    desktopAnalytics.setTrackingEnabled(isEnabled);
    desktopAnalytics.setUser(signedInAccount());
    const [info, setup, { status }] = [appInfo(), setupState(), centralAuth()];
    if (!appInfoLoadedFromHost() || !info || !setup || status === 'loading' || !desktopAnalytics.configure(info)) return;
    if (!isEnabled || hasOpened) return;
    // Set before anything is tracked: a later rerun, such as after a sign-in, must not report the
    // opening again.
    hasOpened = true;
    untrack(() => {
      const last = exchangeVersion(info.version);
      // With '1.2.0' stored and '1.3.0' running, one update from 1.2.0 to 1.3.0 is told. The next
      // start finds '1.3.0' and tells none.
      if (last !== null && last !== info.version) {
        desktopAnalytics.track('app_updated', { from_version: last, to_version: info.version });
      }
      if (chatWindow !== null) return;
      desktopAnalytics.track('desktop_app_opened', { setup_completed: setup.completed, signed_in: status === 'signed_in' });
    });
  });
  return { analyticsEnabled: choice.value, setAnalyticsEnabled: (enabled) => choice.update(() => enabled) };
};
