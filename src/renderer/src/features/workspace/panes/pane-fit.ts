/** Which panes have room in a window of a given size, and what lies under a point. */
import { type DropZone, leavesOf, mapNode, type PaneLayout, type PaneNode, type PaneSplit } from './pane-layout.ts';

export interface Size {
  readonly width: number;
  readonly height: number;
}
export interface Box extends Size {
  readonly x: number;
  readonly y: number;
}
type Hidden = ReadonlySet<string>;
const NONE: Hidden = new Set();

/** The smallest pane in which a chat can be read and answered. */
export const DEFAULT_MINIMUMS: Size = { width: 340, height: 280 };
/** Between two sheets the desk shows. */
export const DIVIDER = 8;

export const isGone = (node: PaneNode, hidden: Hidden): boolean =>
  node.kind === 'leaf' ? hidden.has(node.id) : isGone(node.a, hidden) && isGone(node.b, hidden);

export const need = (node: PaneNode, hidden: Hidden, minimums: Size = DEFAULT_MINIMUMS): Size => {
  if (node.kind === 'leaf') return minimums;
  if (isGone(node.a, hidden)) return need(node.b, hidden, minimums);
  if (isGone(node.b, hidden)) return need(node.a, hidden, minimums);
  const a = need(node.a, hidden, minimums);
  const b = need(node.b, hidden, minimums);
  return node.dir === 'row'
    ? { width: a.width + DIVIDER + b.width, height: Math.max(a.height, b.height) }
    : { width: Math.max(a.width, b.width), height: a.height + DIVIDER + b.height };
};

export interface FittedPanes {
  /** The one out of focus longest first. */
  readonly hidden: readonly string[];
  readonly visible: readonly string[];
}

/** Hides panes until the others have room: first those that had the focus longest ago, never the focused one. */
export const fitPanes = (layout: PaneLayout, box: Size, minimums: Size = DEFAULT_MINIMUMS): FittedPanes => {
  const hidden = new Set<string>();
  for (const id of layout.recent.filter((leafId) => leafId !== layout.focusedLeafId).reverse()) {
    const { width, height } = need(layout.root, hidden, minimums);
    if (width <= box.width && height <= box.height) break;
    hidden.add(id);
  }
  const visible = leavesOf(layout.root)
    .map(({ id }) => id)
    .filter((id) => !hidden.has(id));
  return { hidden: [...hidden], visible };
};

export const visibleTree = ({ root }: PaneLayout, hidden: Hidden): PaneNode | null =>
  mapNode(root, (node) => (hidden.has(node.id) ? null : node));

export interface PlacedPane extends Box {
  readonly id: string;
}
/** The gap between the two sides of a split. */
export interface PlacedDivider extends Box {
  readonly id: string;
  readonly dir: PaneSplit['dir'];
  /** The length that both sides share, and the least that each of them needs. */
  readonly length: number;
  readonly before: number;
  readonly after: number;
  readonly ratio: number;
}

/** Where everything stands: sides share the room in their ratio, but none gets less than its panes need. */
export const placePanes = (
  node: PaneNode,
  box: Box,
  minimums: Size = DEFAULT_MINIMUMS,
): { readonly panes: readonly PlacedPane[]; readonly dividers: readonly PlacedDivider[] } => {
  if (node.kind === 'leaf') return { panes: [{ id: node.id, ...box }], dividers: [] };
  const [side, start] = node.dir === 'row' ? (['width', 'x'] as const) : (['height', 'y'] as const);
  const before = need(node.a, NONE, minimums)[side];
  const after = need(node.b, NONE, minimums)[side];
  const length = Math.max(box[side] - DIVIDER, 0);
  const first = Math.round(Math.max(Math.min(length * node.ratio, length - after), Math.min(before, length)));
  const a = placePanes(node.a, { ...box, [side]: first }, minimums);
  const b = placePanes(node.b, { ...box, [start]: box[start] + first + DIVIDER, [side]: length - first }, minimums);
  const divider = { ...box, [start]: box[start] + first, [side]: DIVIDER };
  const { id, dir, ratio } = node;
  return {
    panes: [...a.panes, ...b.panes],
    dividers: [{ ...divider, id, dir, length, before, after, ratio }, ...a.dividers, ...b.dividers],
  };
};

/** How deep the edges of a pane reach into it. */
const EDGE_BAND = { pixels: 48, share: 0.22 };

export const zoneAt = ({ width, height }: Size, { x, y }: { readonly x: number; readonly y: number }): DropZone => {
  const depthIn = (distance: number, length: number): number => distance / Math.max(EDGE_BAND.pixels, length * EDGE_BAND.share);
  const edges: readonly (readonly [DropZone, number])[] = [
    ['left', depthIn(x, width)],
    ['right', depthIn(width - x, width)],
    ['top', depthIn(y, height)],
    ['bottom', depthIn(height - y, height)],
  ];
  const [zone, depth] = edges.reduce((nearest, edge) => (edge[1] < nearest[1] ? edge : nearest));
  return depth < 1 ? zone : 'center';
};

/** The part of a pane that a drop in the zone takes. */
export const zoneRect = ({ x, y, width, height }: Box, zone: DropZone): Box => {
  if (zone === 'center') return { x, y, width, height };
  if (zone === 'left' || zone === 'right') return { x: zone === 'left' ? x : x + width / 2, y, width: width / 2, height };
  return { x, y: zone === 'top' ? y : y + height / 2, width, height: height / 2 };
};
