import type { AppAppearancePreference } from '@tevu/contracts/app-appearance';
import { createRoot } from 'solid-js';
import { beforeEach, expect, it } from 'vitest';
import { type AppearancePort, syncAppearance, useAppearanceChoice } from './appearance.ts';

const root = document.documentElement;
const settled = () => new Promise<void>((resolve) => setTimeout(resolve));

/** Saves like the main process: a field that a change leaves out keeps its value, and every window hears of it. */
const makePort = (saved: AppAppearancePreference) => {
  const listeners = new Set<(preference: AppAppearancePreference) => void>();
  const state = { saved, refuse: false };
  const port: AppearancePort = {
    getAppAppearancePreference: async () => state.saved,
    setAppAppearancePreference: async (change) => {
      if (state.refuse) throw new Error('refused');
      state.saved = { ...state.saved, ...change };
      for (const listener of listeners) listener(state.saved);
      return state.saved;
    },
    onAppAppearancePreference: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
  return { port, state };
};

beforeEach(() => {
  localStorage.clear();
  delete root.dataset.tevuColorScheme;
  root.removeAttribute('data-tevu-window-glass');
});

it('paints the colours of the last start first, then the saved ones, and keeps them for the next start', async () => {
  const { port, state } = makePort({ appearance: 'light', transparentWindow: true });
  syncAppearance(port, { windowGlass: true });
  await settled();
  expect(root.dataset.tevuColorScheme).toBe('light');
  expect(root.hasAttribute('data-tevu-window-glass')).toBe(true);

  delete root.dataset.tevuColorScheme;
  const unreachable: AppearancePort = { ...port, getAppAppearancePreference: () => Promise.reject(new Error('busy')) };
  syncAppearance(unreachable);
  expect(root.dataset.tevuColorScheme).toBe('light');

  await port.setAppAppearancePreference({ appearance: 'dark', transparentWindow: false });
  expect(state.saved.appearance).toBe(root.dataset.tevuColorScheme);
  expect(root.hasAttribute('data-tevu-window-glass')).toBe(false);
});

it('follows the computer when asked to, whatever a damaged memory of the last start says', async () => {
  localStorage.setItem('tevu:appearance', 'neon');
  localStorage.setItem('tevu:transparent-window', 'TRUE');
  const { port } = makePort({ appearance: 'system', transparentWindow: true });
  syncAppearance(port);
  const computer = matchMedia('(prefers-color-scheme: light)').matches ? 'light' : 'dark';
  expect(root.dataset.tevuColorScheme).toBe(computer);
  await settled();
  expect(root.dataset.tevuColorScheme).toBe(computer);
  expect(root.hasAttribute('data-tevu-window-glass')).toBe(false);
});

it('saves both settings side by side and turns back what is refused', async () => {
  const { port, state } = makePort({ appearance: 'dark', transparentWindow: false });
  await createRoot(async (dispose) => {
    const choice = useAppearanceChoice(port);
    await settled();
    const saves = [choice.changeAppearance('light'), choice.changeTransparentWindow(true)];
    expect([choice.appearance(), choice.transparentWindow()]).toEqual(['light', true]);
    await Promise.all(saves);
    expect(state.saved).toEqual({ appearance: 'light', transparentWindow: true });
    state.refuse = true;
    await choice.changeAppearance('system');
    expect(choice.appearance()).toBe('light');
    dispose();
  });
});
