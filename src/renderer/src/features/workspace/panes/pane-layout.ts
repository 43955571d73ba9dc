/**
 * How chats stand side by side: a tree of panes and splits. Every operation answers a layout and leaves its input alone; it answers
 * the very same layout when nothing changes, and keeps the objects of everything that it does not touch.
 */

export interface PaneLeaf {
  readonly kind: 'leaf';
  readonly id: string;
  readonly agentId: string;
}
export interface PaneSplit {
  readonly kind: 'split';
  readonly id: string;
  /** In a row `a` stands left of `b`, in a column above it. */
  readonly dir: 'row' | 'column';
  /** The share of `a`. */
  readonly ratio: number;
  readonly a: PaneNode;
  readonly b: PaneNode;
}
export type PaneNode = PaneLeaf | PaneSplit;

export interface PaneLayout {
  readonly v: 1;
  readonly root: PaneNode;
  readonly focusedLeafId: string;
  /** Every pane once, the one that had the focus last first. */
  readonly recent: readonly string[];
  /** The number of the next ids. */
  readonly seq: number;
}

export type DropZone = 'left' | 'right' | 'top' | 'bottom' | 'center';

export const MAX_PANES = 4;
const RATIO = { least: 0.1, most: 0.9 };
export const clampRatio = (ratio: number): number => Math.min(Math.max(ratio, RATIO.least), RATIO.most);

/** One pane that shows the agent. */
export const singlePane = (agentId: string): PaneLayout => ({
  v: 1,
  root: { kind: 'leaf', id: 'p1', agentId },
  focusedLeafId: 'p1',
  recent: ['p1'],
  seq: 2,
});

/** Rewrites a tree. Where `change` answers another node or null, that takes the node's place; a split that loses a side is its other side. */
export const mapNode = (node: PaneNode, change: (node: PaneNode) => PaneNode | null): PaneNode | null => {
  const changed = change(node);
  if (changed !== node || node.kind === 'leaf') return changed;
  const a = mapNode(node.a, change);
  const b = mapNode(node.b, change);
  if (a === node.a && b === node.b) return node;
  return a && b ? { ...node, a, b } : (a ?? b);
};

/** In reading order. */
export const leavesOf = (node: PaneNode): readonly PaneLeaf[] =>
  node.kind === 'leaf' ? [node] : [...leavesOf(node.a), ...leavesOf(node.b)];
export const firstLeaf = (node: PaneNode): PaneLeaf => (node.kind === 'leaf' ? node : firstLeaf(node.a));

const leaves = ({ root }: PaneLayout): readonly PaneLeaf[] => leavesOf(root);
export const paneCount = (layout: PaneLayout): number => leaves(layout).length;
export const leafById = (layout: PaneLayout, id: string): PaneLeaf | undefined => leaves(layout).find((leaf) => leaf.id === id);
export const leafOfAgent = (layout: PaneLayout, agentId: string): PaneLeaf | undefined =>
  leaves(layout).find((leaf) => leaf.agentId === agentId);
/** A chat can get a pane of its own. */
export const edgeAllowed = (layout: PaneLayout): boolean => paneCount(layout) < MAX_PANES;

export const withRecent = (ids: readonly string[], id: string): readonly string[] => [id, ...ids.filter((other) => other !== id)];

export const focus = (layout: PaneLayout, id: string): PaneLayout =>
  layout.focusedLeafId === id || !leafById(layout, id)
    ? layout
    : { ...layout, focusedLeafId: id, recent: withRecent(layout.recent, id) };

/** The pane before or after the focused one, round and round. */
export const neighbourLeaf = (layout: PaneLayout, step: -1 | 1, skipped: ReadonlySet<string> = new Set()): string | null => {
  const { focusedLeafId } = layout;
  const ids = leaves(layout)
    .map(({ id }) => id)
    .filter((id) => id === focusedLeafId || !skipped.has(id));
  const index = ids.indexOf(focusedLeafId);
  return ids.length < 2 || index === -1 ? null : ids.at((index + step) % ids.length)!;
};

const withAgent = (layout: PaneLayout, agentOf: (leaf: PaneLeaf) => string): PaneLayout => ({
  ...layout,
  root: mapNode(layout.root, (node) => {
    if (node.kind === 'split') return node;
    const agentId = agentOf(node);
    return agentId === node.agentId ? node : { ...node, agentId };
  })!,
});

/** Shows an agent in a pane, or beside it in a new one. An agent that has a pane already only gets the focus. */
export const dropOn = (layout: PaneLayout, leafId: string, zone: DropZone, agentId: string): PaneLayout => {
  const shown = leafOfAgent(layout, agentId);
  if (shown) return focus(layout, shown.id);
  const target = leafById(layout, leafId);
  if (!target) return layout;
  if (zone === 'center' || !edgeAllowed(layout)) {
    return focus(
      withAgent(layout, (leaf) => (leaf === target ? agentId : leaf.agentId)),
      leafId,
    );
  }
  const { seq } = layout;
  const added: PaneLeaf = { kind: 'leaf', id: `p${seq}`, agentId };
  const comesFirst = zone === 'left' || zone === 'top';
  const split: PaneSplit = {
    kind: 'split',
    id: `s${seq}`,
    dir: zone === 'left' || zone === 'right' ? 'row' : 'column',
    ratio: 0.5,
    a: comesFirst ? added : target,
    b: comesFirst ? target : added,
  };
  const root = mapNode(layout.root, (node) => (node === target ? split : node))!;
  return { ...layout, root, focusedLeafId: added.id, recent: withRecent(layout.recent, added.id), seq: seq + 1 };
};

/** The chat beside it takes the room, and the focus when the closed one had it. The last pane stays. */
export const closeLeaf = (layout: PaneLayout, leafId: string): PaneLayout => {
  const closed = leafById(layout, leafId);
  if (!closed || closed === layout.root) return layout;
  let neighbour: PaneNode = closed;
  const root = mapNode(layout.root, (node) => {
    if (node.kind === 'leaf' || (node.a !== closed && node.b !== closed)) return node;
    neighbour = node.a === closed ? node.b : node.a;
    return neighbour;
  })!;
  const others = layout.recent.filter((id) => id !== leafId);
  const near = new Set(leavesOf(neighbour).map(({ id }) => id));
  const next = others.find((id) => near.has(id)) ?? others[0] ?? firstLeaf(root).id;
  const focusedLeafId = layout.focusedLeafId === leafId ? next : layout.focusedLeafId;
  return { ...layout, root, focusedLeafId, recent: withRecent(others, focusedLeafId) };
};

/** Two panes trade their agents. */
export const swapAgents = (layout: PaneLayout, oneId: string, otherId: string): PaneLayout => {
  const one = leafById(layout, oneId);
  const other = leafById(layout, otherId);
  if (!one || !other || one === other) return layout;
  return withAgent(layout, (leaf) => (leaf === one ? other : leaf === other ? one : leaf).agentId);
};

export const resizeSplit = (layout: PaneLayout, splitId: string, ratio: number): PaneLayout => {
  const root = mapNode(layout.root, (node) =>
    node.kind === 'split' && node.id === splitId && node.ratio !== clampRatio(ratio)
      ? { ...node, ratio: clampRatio(ratio) }
      : node,
  )!;
  return root === layout.root ? layout : { ...layout, root };
};
