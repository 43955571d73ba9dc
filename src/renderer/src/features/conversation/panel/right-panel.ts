/** What stands beside a chat. It is kept by chat for as long as the window lives: whoever comes back finds it as it was. */
import { type Accessor, batch, createSignal } from 'solid-js';

/**
 * "none", or "side-panel" for the list of what can be opened, or the id of the pane that shows. Two panes have a second form:
 * "file-preview" of the files, "browser-split" of the browser.
 */
export type RightPanelMode = string;

export interface SidePanelState {
  /** The open tabs. */
  readonly panes: readonly string[];
  readonly selected: string | null;
  /** It covers the chat. */
  readonly maximized: boolean;
}

const SECOND_FORMS: Readonly<Record<string, string>> = { 'file-preview': 'files', 'browser-split': 'browser' };
export const paneOfMode = (mode: RightPanelMode): string | null =>
  mode === 'none' || mode === 'side-panel' ? null : (SECOND_FORMS[mode] ?? mode);

/** The tabs as they follow the mode. */
export const withMode = (state: SidePanelState, mode: RightPanelMode): SidePanelState => {
  const pane = paneOfMode(mode);
  if (pane !== null) {
    const panes = state.panes.includes(pane) ? state.panes : [...state.panes, pane];
    return { panes, selected: pane, maximized: state.maximized && mode !== 'browser-split' };
  }
  return mode === 'none' ? { ...state, maximized: false } : { ...state, selected: null };
};

/** The tab that moves into the place of a closed one is selected, or else the new last one. */
export const withoutPane = (state: SidePanelState, pane: string): SidePanelState => {
  const place = state.panes.indexOf(pane);
  if (place === -1) return state;
  const panes = state.panes.toSpliced(place, 1);
  const selected = state.selected === pane ? (panes[place] ?? panes.at(-1) ?? null) : state.selected;
  return { panes, selected, maximized: state.maximized && panes.length > 0 };
};

export interface RightPanel {
  readonly activeRightPanel: Accessor<RightPanelMode>;
  readonly setActiveRightPanel: (mode: RightPanelMode) => void;
  readonly sidePanel: Accessor<SidePanelState>;
  /** Answers the pane that takes its place. */
  readonly removeSidePanelPane: (pane: string) => string | null;
  readonly setSidePanelMaximized: (maximized: boolean) => void;
}

const panels = new Map<string, RightPanel>();

const createRightPanel = (): RightPanel => {
  const [mode, setMode] = createSignal<RightPanelMode>('none');
  const [state, setState] = createSignal<SidePanelState>({ panes: [], selected: null, maximized: false });
  return {
    activeRightPanel: mode,
    setActiveRightPanel: (next) =>
      batch(() => {
        setMode(next);
        setState((before) => withMode(before, next));
      }),
    sidePanel: state,
    removeSidePanelPane: (pane) => setState((before) => withoutPane(before, pane)).selected,
    setSidePanelMaximized: (maximized) => void setState((before) => ({ ...before, maximized })),
  };
};

/** `owner`: the key of the chat, see `chatKey`. */
export const rightPanelOf = (owner: string): RightPanel => {
  const known = panels.get(owner) ?? createRightPanel();
  panels.set(owner, known);
  return known;
};

/**
 * A view goes on from one agent's chat to another's: who looked at files sees those of the next agent. Settings and files that were
 * left open there long ago do not come back by themselves.
 */
export const carryRightPanel = (from: string, to: string): void => {
  const shown = paneOfMode(panels.get(from)?.activeRightPanel() ?? 'none');
  const next = rightPanelOf(to);
  if (['settings', 'files'].includes(paneOfMode(next.activeRightPanel()) ?? '')) next.setActiveRightPanel('none');
  if (shown === 'files') next.setActiveRightPanel('files');
};
