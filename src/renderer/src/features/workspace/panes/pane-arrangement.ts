import { createMemo, createSignal } from 'solid-js';
import {
  closeLeaf,
  type DropZone,
  dropOn,
  edgeAllowed,
  focus,
  leafById,
  leafOfAgent,
  leavesOf,
  type PaneLayout,
  resizeSplit,
  singlePane,
  swapAgents,
} from './pane-layout.ts';
import { parseLayout } from './saved-layout.ts';

const read = (key: string): PaneLayout | null => {
  try {
    return parseLayout(JSON.parse(localStorage.getItem(key) ?? 'null'));
  } catch {
    return null;
  }
};
const write = (key: string, layout: PaneLayout | null): void => {
  try {
    if (layout) localStorage.setItem(key, JSON.stringify(layout));
    else localStorage.removeItem(key);
  } catch {
    // The storage is full: the arrangement holds until the window closes.
  }
};

/**
 * Which chats stand side by side in one place: a space, or a server without spaces. Each place keeps its own arrangement, and the
 * window finds it again after a switch and after a restart.
 */
export const createPaneArrangement = (place: () => string | null) => {
  const key = (): string | null => {
    const name = place();
    return name === null ? null : `tevu:panes:${name}`;
  };
  /** The signal of one place, read when it is shown. */
  const held = createMemo(() => {
    const name = key();
    return createSignal(name === null ? null : read(name));
  });
  const layout = (): PaneLayout | null => held()[0]();
  const change = (next: PaneLayout | null): void => {
    const name = key();
    if (name === null || next === layout()) return;
    held()[1](next);
    write(name, next);
  };
  const update = (operation: (current: PaneLayout) => PaneLayout): void => {
    const current = layout();
    if (current) change(operation(current));
  };

  return {
    /** Null while no chat is open. */
    layout,
    focusedAgentId: createMemo((): string | null => {
      const current = layout();
      return current && (leafById(current, current.focusedLeafId)?.agentId ?? null);
    }),
    isOnlyChat: (agentId: string): boolean => {
      const root = layout()?.root;
      return root?.kind === 'leaf' && root.agentId === agentId;
    },
    /** Shows the agent in its pane, else in the focused one. */
    showAgent: (agentId: string): void => {
      const current = layout();
      change(current ? dropOn(current, current.focusedLeafId, 'center', agentId) : singlePane(agentId));
    },
    /** There is a chat beside which it could stand, and room for one more. */
    canStandBeside: (agentId: string): boolean => {
      const current = layout();
      return current !== null && !leafOfAgent(current, agentId) && edgeAllowed(current);
    },
    showBeside: (agentId: string): void => update((current) => dropOn(current, current.focusedLeafId, 'right', agentId)),
    clear: (): void => change(null),
    /** Closes what is open of agents that are no longer there. */
    keepOnly: (exists: (agentId: string) => boolean): void => {
      const current = layout();
      if (!current) return;
      const gone = leavesOf(current.root).filter(({ agentId }) => !exists(agentId));
      const others = gone.reduce((rest, { id }) => closeLeaf(rest, id), current);
      const last = leavesOf(others.root);
      change(last.length === 1 && gone.some(({ id }) => id === last[0]?.id) ? null : others);
    },

    dropOn: (leafId: string, zone: DropZone, agentId: string): void =>
      update((current) => dropOn(current, leafId, zone, agentId)),
    focusPane: (leafId: string): void => update((current) => focus(current, leafId)),
    closePane: (leafId: string): void => update((current) => closeLeaf(current, leafId)),
    swapPanes: (oneId: string, otherId: string): void => update((current) => swapAgents(current, oneId, otherId)),
    resizeSplit: (splitId: string, ratio: number): void => update((current) => resizeSplit(current, splitId, ratio)),
  };
};
export type PaneArrangement = ReturnType<typeof createPaneArrangement>;
