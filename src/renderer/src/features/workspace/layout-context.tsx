import { boolean, filled, list, mapOf, oneOf } from '@tevu/contracts/decoder-kit';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { createSignal } from 'solid-js';
import { createSimpleContext } from '../../simple-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { createMediaQuery } from './media-query.ts';
import { readPanelWidth, savePanelWidth } from './panel-width.ts';
import { createStoredValue } from './stored-value.ts';

/** How servers are reached: down the edge of the window, or in a menu above the chats. */
export const SERVER_VIEWS = ['rail', 'menu'] as const;
export type ServerView = (typeof SERVER_VIEWS)[number];

/** In pixels. */
export const LEFT_PANEL = { default: 280, min: 128, max: 400, compact: 88, collapseBelow: 110, expandFrom: 118 };
const LEFT_PANEL_KEY = 'tevu:left-panel-width';

const ids = list(filled(INPUT_LIMITS.identifier));
const customRailId = (pageId: string): string => `custom:${pageId}`;
const without = (entries: readonly string[], id: string): string[] => entries.filter((entry) => entry !== id);

/** How the person has arranged the window on this computer, whatever it shows. */
const layout = createSimpleContext({
  name: 'Layout',
  init: () => {
    const { appInfo } = usePlatform();

    // The left column. Its narrow form is kept as its width.
    const savedWidth = readPanelWidth(LEFT_PANEL_KEY, LEFT_PANEL.default, LEFT_PANEL.compact, LEFT_PANEL.max);
    const [leftPanelCompact, setCompact] = createSignal(savedWidth < LEFT_PANEL.collapseBelow);
    const [wideWidth, setWideWidth] = createSignal(
      leftPanelCompact() ? LEFT_PANEL.default : Math.max(savedWidth, LEFT_PANEL.min),
    );
    const saveLeftPanelWidth = (width: number): void => savePanelWidth(LEFT_PANEL_KEY, width);
    const setSidebarCollapsed = (collapsed: boolean): void => {
      setCompact(collapsed);
      saveLeftPanelWidth(collapsed ? LEFT_PANEL.compact : wideWidth());
    };

    // In a small window the column lies over the chat, and only when it is asked for.
    const isSmallWindow = createMediaQuery('(width < 720px)');
    const [isDrawerWanted, setDrawerOpen] = createSignal(false);
    const isCompact = (): boolean => leftPanelCompact() && !isSmallWindow();

    const serverView = createStoredValue<ServerView>('tevu:server-view', oneOf(SERVER_VIEWS), 'rail');
    const hiddenServers = createStoredValue<string[]>('tevu:server-rail-hidden', ids, []);
    const railOrder = createStoredValue<string[]>('tevu:rail-order', ids, []);
    const railHidden = createStoredValue<string[]>('tevu:rail-hidden', ids, []);
    const railPins = createStoredValue<Record<string, boolean>>('tevu:rail-pins', mapOf(boolean), {});
    const forgetRailHidden = (id: string): void => railHidden.update((hidden) => without(hidden, id));
    const setRailPinned = (id: string, pinned: boolean): void => {
      railPins.update((pins) => ({ ...railPins.value(), ...pins, [id]: pinned }));
      if (pinned) forgetRailHidden(id);
    };

    return {
      leftPanelWidth: () => (isCompact() ? LEFT_PANEL.compact : wideWidth()),
      setLeftPanelWidth: (width: number) => void (width >= LEFT_PANEL.min && setWideWidth(width)),
      saveLeftPanelWidth,
      leftPanelCompact: isCompact,
      setSidebarCollapsed,
      expandSidebar: () => setSidebarCollapsed(false),

      isSmallWindow,
      isDrawerOpen: () => isSmallWindow() && isDrawerWanted(),
      setDrawerOpen,

      serverView: serverView.value,
      setServerView: (view: ServerView) => serverView.update(() => view),
      /** Not before the main process answers: the rail's menus depend on what it says. */
      serverRailVisible: () => appInfo() !== null && serverView.value() !== 'menu',
      /** Servers that the rail leaves out on this computer. */
      hiddenServerIds: hiddenServers.value,
      setServerHidden: (serverId: string, hidden: boolean): void =>
        hiddenServers.update((saved) => [...without(saved, serverId), ...(hidden ? [serverId] : [])]),

      /** Empty: the order of the application. */
      railOrder: railOrder.value,
      setRailOrder: (order: readonly string[]) => railOrder.update(() => [...order]),
      railHidden: railHidden.value,
      hideRailItem: (id: string) => railHidden.update((hidden) => [...without(hidden, id), id]),
      forgetRailHidden,
      railPinned: (id: string): boolean => railPins.value()[id] === true,
      setRailPinned,
      customRailPinned: (pageId: string, fallback: boolean): boolean => railPins.value()[customRailId(pageId)] ?? fallback,
      setCustomRailPinned: (pageId: string, pinned: boolean) => setRailPinned(customRailId(pageId), pinned),
    };
  },
});
export const LayoutProvider = layout.provider;
export const useLayout = layout.use;
