import type { BlockNode, InlineNode, ListItemNode, TableCellNode, TableRowNode } from './message-nodes.ts';

type AnyNode = BlockNode | InlineNode | ListItemNode | TableRowNode | TableCellNode;
type Branches = Partial<Record<'children' | 'items' | 'head' | 'rows' | 'cells', readonly AnyNode[]>>;
const branches = ['children', 'items', 'head', 'rows', 'cells'] as const;

const kindOf = (node: AnyNode) => ('type' in node ? node.type : undefined);
const textOf = (node: AnyNode) => ('text' in node ? node.text : undefined);

const keepNode = (earlier: AnyNode | undefined, node: AnyNode): AnyNode => {
  if (earlier === undefined || kindOf(earlier) !== kindOf(node)) return node;
  // The marks of a begun emphasis are left out while a run grows, so the source alone does not tell a text.
  if (earlier.raw === node.raw && earlier.isOpen === node.isOpen && textOf(earlier) === textOf(node)) return earlier;
  const [old, result]: [Branches, Branches] = [earlier as Branches, { ...node } as Branches];
  for (const branch of branches) {
    const [before, now] = [old[branch], result[branch]];
    if (before && now) result[branch] = keepNodes(before, now);
  }
  return result as AnyNode;
};

/** The nodes, with the earlier object in place of each that says the same: what is drawn for it can then stay. */
export const keepNodes = <Entry extends AnyNode>(
  earlier: readonly (Entry | undefined)[],
  nodes: readonly Entry[],
): readonly Entry[] => nodes.map((node, index) => keepNode(earlier[index], node) as Entry);
