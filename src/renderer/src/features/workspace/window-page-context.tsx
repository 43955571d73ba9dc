import { createSignal } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';

/** The pages of the window. A new one gets its name here, its icon in the rail and its screen in the shell. */
export const WINDOW_PAGES = ['agents'] as const;
export type WindowPageName = (typeof WINDOW_PAGES)[number];

const windowPage = createSimpleContext({
  name: 'WindowPage',
  init: () => {
    const [page, setPage] = createSignal<WindowPageName>('agents');
    return { page, showPage: (name: WindowPageName) => setPage(name), showAgents: () => setPage('agents') };
  },
});
export const WindowPageProvider = windowPage.provider;
export const useWindowPage = windowPage.use;
