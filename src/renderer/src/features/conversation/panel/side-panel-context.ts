import { useText } from '@tevu/ui/text.tsx';
import { batch, createSignal, onCleanup } from 'solid-js';
import { createSimpleContext } from '../../../simple-context.tsx';
import { chatKey } from '../model/chat-target.ts';
import { useChatView } from '../timeline/chat-view.ts';
import { paneOfMode, rightPanelOf } from './right-panel.ts';
import { type SidePane, type SidePaneFacts, sidePanes } from './side-panes.ts';

/** Below it there is no room for chat and panel side by side, in pixels. */
const NARROW = 680;

/** A pane as it is in this chat. */
export interface ChatPane extends Pick<SidePane, 'id' | 'icon' | 'content'> {
  readonly name: () => string;
}

/** The panel beside one chat: its tabs, what it offers to open, and every way in and out. */
const sidePanel = createSimpleContext({
  name: 'SidePanel',
  init: () => {
    const { t } = useText();
    const right = rightPanelOf(chatKey(useChatView().target));
    const { activeRightPanel, setActiveRightPanel, removeSidePanelPane } = right;
    const panes = sidePanes.map((pane) => {
      const facts: SidePaneFacts = pane.useChat?.() ?? {};
      const { id, icon, content } = pane;
      return { id, icon, content, facts, name: () => facts.name?.() ?? t(pane.title) };
    });
    const paneOf = (id: string | null) => panes.find((pane) => pane.id === id);

    const [isNarrow, setNarrow] = createSignal(false);
    const sidePanelOpen = (): boolean => activeRightPanel() !== 'none';
    const panelMaximized = (): boolean => right.sidePanel().maximized;
    const sidePanelCovers = (): boolean => sidePanelOpen() && (panelMaximized() || isNarrow());
    const sidePanelPanes = (): readonly ChatPane[] => panes.filter(({ facts }) => facts.isOffered?.() !== false);
    /** The pane that shows, or null while the panel lists what can be opened. */
    const selectedPane = (): ChatPane | null => paneOf(paneOfMode(activeRightPanel())) ?? null;

    const openSidePanelPane = (id: string): void => setActiveRightPanel(paneOf(id)?.facts.mode?.() ?? id);
    /** Closes the tab without asking the pane. */
    const removeTab = (id: string): void => {
      const isShown = paneOfMode(activeRightPanel()) === id;
      const isLast = right.sidePanel().panes.length === 1;
      batch(() => {
        // The list would stay on top of the chat.
        if (isShown && isLast) setActiveRightPanel(sidePanelCovers() ? 'none' : 'side-panel');
        const next = removeSidePanelPane(id);
        if (isShown && next !== null) openSidePanelPane(next);
      });
    };
    return {
      ...right,
      sidePanelOpen,
      panelMaximized,
      sidePanelCovers,
      /** It covers the chat whether it is maximised or not. */
      isNarrow,
      sidePanelPanes,
      openTabs: (): readonly ChatPane[] => right.sidePanel().panes.flatMap((id) => paneOf(id) ?? []),
      selectedPane,
      openSidePanelPane,
      closeSidePanelPane: (id: string): void => {
        if (paneOf(id)?.facts.beforeClose?.() !== false) removeTab(id);
      },
      removeTab,
      toggleSidePanel: (): void => {
        const { panes: tabs, selected } = right.sidePanel();
        const [only, ...others] = sidePanelPanes();
        const pane = selected ?? tabs.at(-1) ?? (others.length === 0 ? only?.id : undefined);
        if (sidePanelOpen()) setActiveRightPanel('none');
        else if (pane === undefined) setActiveRightPanel('side-panel');
        else openSidePanelPane(pane);
      },
      /** For the ref of the element in which chat and panel stand. */
      measure: (area: HTMLElement): void => {
        const observer = new ResizeObserver(([entry]) =>
          setNarrow((entry?.contentRect.width ?? Number.POSITIVE_INFINITY) <= NARROW),
        );
        observer.observe(area);
        onCleanup(() => observer.disconnect());
      },
    };
  },
});
export const SidePanelProvider = sidePanel.provider;
export const useSidePanel = sidePanel.use;
