import { createContext, useContext } from 'solid-js';

/** What the header of a chat does for the pane around it. */
export interface PaneChrome {
  /** The pane that keys and the sidebar mean. */
  readonly isFocused: () => boolean;
  /** Null for the only chat. */
  readonly close: () => (() => void) | null;
  /** The way to the other chats is here. False while the sidebar stands beside them. */
  readonly showsChats: () => boolean;
}

export const PaneChromeContext = createContext<PaneChrome | null>(null);
/** Null where a chat stands alone, such as in a window of its own. */
export const usePaneChrome = (): PaneChrome | null => useContext(PaneChromeContext);
