/** Reads an arrangement that was saved: repaired where that loses nothing, and refused where it contradicts itself. */
import {
  anyText,
  anything,
  count,
  finite,
  identifier,
  list,
  literal,
  oneOf,
  optional,
  record,
} from '@tevu/contracts/decoder-kit';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { clampRatio, firstLeaf, leavesOf, MAX_PANES, type PaneLayout, type PaneNode, withRecent } from './pane-layout.ts';

/**
 * Bounds the recursion on saved data. Four panes nest three splits at most, at depths 0 to 2, so
 * no permitted layout reaches it.
 */
const DEEPEST = 4;

const leaf = record({ kind: literal('leaf'), id: identifier, agentId: identifier });
/**
 * The sides stay unchecked here, because `readNode` reads each of them in turn.
 */
const split = record({
  kind: literal('split'),
  id: identifier,
  dir: oneOf(['row', 'column']),
  ratio: optional(finite),
  a: anything,
  b: anything,
});
const layout = record({ focusedLeafId: optional(anyText), recent: optional(list(anyText)), seq: optional(count) });

/**
 * One unreadable side makes the whole tree null, so a chat is never dropped in silence. A missing
 * ratio becomes 0.5, and one out of range is clamped.
 */
const readNode = (value: unknown, depth = 0): PaneNode | null => {
  if (leaf.is(value)) return { kind: 'leaf', id: value.id, agentId: value.agentId };
  if (!split.is(value) || depth === DEEPEST) return null;
  const { id, dir, ratio = 0.5 } = value;
  const a = readNode(value.a, depth + 1);
  const b = readNode(value.b, depth + 1);
  return a && b && { kind: 'split', id, dir, ratio: clampRatio(ratio), a, b };
};

/**
 * Splits count as well: `resizeSplit` finds them by id, and they share their numbers with the
 * panes.
 */
const idsOf = (node: PaneNode): readonly string[] =>
  node.kind === 'leaf' ? [node.id] : [node.id, ...idsOf(node.a), ...idsOf(node.b)];
/**
 * "p7" gives 7; an id without a number after its first character gives 0.
 */
const numberIn = (id: string): number => Number.parseInt(id.slice(1), 10) || 0;
const isDistinct = (values: readonly string[]): boolean => new Set(values).size === values.length;

export const parseLayout = (value: unknown): PaneLayout | null => {
  const root = isDynamicRecord(value) ? readNode(value.root) : null;
  if (!root || !layout.is(value)) return null;
  const ids = idsOf(root);
  const leaves = leavesOf(root);
  if (leaves.length > MAX_PANES || !isDistinct(ids) || !isDistinct(leaves.map(({ agentId }) => agentId))) return null;
  const panes = leaves.map(({ id }) => id);
  const { focusedLeafId = '', recent = [], seq = 1 } = value;
  const focused = panes.includes(focusedLeafId) ? focusedLeafId : firstLeaf(root).id;
  // Keeps the saved order, drops unknown and repeated ids and appends the panes that were left
  // out. With panes p1, p2, p3 and a saved p2, p2 this gives p2, p1, p3.
  const known = [...new Set([...recent.filter((id) => panes.includes(id)), ...panes])];
  // `seq` has to lie above every number in use, or the next drop would give a new pane an id that
  // is already taken.
  return {
    v: 1,
    root,
    focusedLeafId: focused,
    recent: withRecent(known, focused),
    seq: Math.max(seq, 2, ...ids.map((id) => numberIn(id) + 1)),
  };
};
