import {
  type AppAppearance,
  type AppAppearancePreference,
  DEFAULT_APP_APPEARANCE,
  isAppAppearance,
} from '@tevu/contracts/app-appearance';
import { type Accessor, onCleanup, onMount } from 'solid-js';
import { optimisticChoice } from './optimistic-choice.ts';

/** What this page asks of the main process, which keeps the saved appearance for every window. */
export interface AppearancePort {
  readonly getAppAppearancePreference: () => Promise<AppAppearancePreference>;
  readonly setAppAppearancePreference: (change: Partial<AppAppearancePreference>) => Promise<AppAppearancePreference>;
  readonly onAppAppearancePreference: (listener: (preference: AppAppearancePreference) => void) => () => void;
}

const APPEARANCE_KEY = 'tevu:appearance';
const TRANSPARENT_WINDOW_KEY = 'tevu:transparent-window';

/** The appearance of the last start, so that the first frame has the right colours before the main process answers. */
const cachedPreference = (): AppAppearancePreference => {
  try {
    const appearance = localStorage.getItem(APPEARANCE_KEY);
    return {
      appearance: isAppAppearance(appearance) ? appearance : DEFAULT_APP_APPEARANCE,
      transparentWindow: localStorage.getItem(TRANSPARENT_WINDOW_KEY) === 'true',
    };
  } catch {
    return { appearance: DEFAULT_APP_APPEARANCE, transparentWindow: false };
  }
};

const cachePreference = ({ appearance, transparentWindow }: AppAppearancePreference): void => {
  try {
    localStorage.setItem(APPEARANCE_KEY, appearance);
    localStorage.setItem(TRANSPARENT_WINDOW_KEY, String(transparentWindow));
  } catch {
    // Only the first frame of the next start depends on it.
  }
};

/**
 * Keeps the page on the saved appearance for its whole life. Call it once, before anything is drawn. Only the main window
 * asks for the window glass: no other window has the blurred desktop behind it.
 */
export const syncAppearance = (port: AppearancePort, { windowGlass = false } = {}): void => {
  const root = document.documentElement;
  const computerIsLight = matchMedia('(prefers-color-scheme: light)');
  let preference = cachedPreference();
  const apply = (): void => {
    const { appearance, transparentWindow } = preference;
    const computer = computerIsLight.matches ? 'light' : 'dark';
    root.dataset.tevuColorScheme = appearance === 'system' ? computer : appearance;
    if (windowGlass) root.toggleAttribute('data-tevu-window-glass', transparentWindow);
  };
  const adopt = (saved: AppAppearancePreference): void => {
    preference = saved;
    cachePreference(saved);
    apply();
  };
  apply();
  computerIsLight.addEventListener('change', apply);
  port.onAppAppearancePreference(adopt);
  port.getAppAppearancePreference().then(adopt, () => {});
};

interface AppearanceChoice {
  readonly appearance: Accessor<AppAppearance>;
  readonly changeAppearance: (appearance: AppAppearance) => Promise<void>;
  readonly transparentWindow: Accessor<boolean>;
  readonly changeTransparentWindow: (on: boolean) => Promise<void>;
}

/** The two settings of the appearance. Each saves its own field alone, so changes of both can be under way together. */
export const useAppearanceChoice = (port: AppearancePort): AppearanceChoice => {
  const appearance = optimisticChoice<AppAppearance>(DEFAULT_APP_APPEARANCE, async (next) => {
    const saved = await port.setAppAppearancePreference({ appearance: next });
    return saved.appearance;
  });
  const transparentWindow = optimisticChoice<boolean>(false, async (next) => {
    const saved = await port.setAppAppearancePreference({ transparentWindow: next });
    return saved.transparentWindow;
  });
  onMount(() => {
    const confirm = (saved: AppAppearancePreference): void => {
      appearance.confirm(saved.appearance);
      transparentWindow.confirm(saved.transparentWindow);
    };
    onCleanup(port.onAppAppearancePreference(confirm));
    port.getAppAppearancePreference().then(confirm, () => {});
  });
  return {
    appearance: appearance.value,
    changeAppearance: appearance.change,
    transparentWindow: transparentWindow.value,
    changeTransparentWindow: transparentWindow.change,
  };
};
