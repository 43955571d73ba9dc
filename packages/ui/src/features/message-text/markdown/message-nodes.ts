/** What a message says, ready to be drawn. A node never changes: text that grows gives its last nodes anew and keeps the others. */

interface Node {
  /** The source, by which an earlier node is recognised. */
  readonly raw: string;
  /** Set on the nodes that lead to the place where the text still grows. */
  readonly isOpen: boolean;
}

export type InlineNode =
  | (Node & { readonly type: 'text'; readonly text: string })
  | (Node & { readonly type: 'code'; readonly text: string })
  | (Node & { readonly type: 'strong'; readonly children: readonly InlineNode[] })
  | (Node & { readonly type: 'emphasis'; readonly children: readonly InlineNode[] })
  | (Node & { readonly type: 'deleted'; readonly children: readonly InlineNode[] })
  | (Node & { readonly type: 'break' })
  | (Node & { readonly type: 'formula'; readonly source: string; readonly isDisplay: boolean })
  | (Node & { readonly type: 'link'; readonly target: string; readonly children: readonly InlineNode[] })
  | (Node & { readonly type: 'picture'; readonly address: string; readonly description: string })
  /** A marker of the composer: `text` holds it whole. */
  | (Node & { readonly type: 'tag'; readonly text: string });

export interface ListItemNode extends Node {
  /** Null for an item that is no task. */
  readonly isDone: boolean | null;
  readonly children: readonly BlockNode[];
}

export interface TableCellNode extends Node {
  readonly children: readonly InlineNode[];
}

export type Alignment = 'left' | 'center' | 'right';

export type BlockNode =
  | (Node & { readonly type: 'paragraph'; readonly children: readonly InlineNode[] })
  | (Node & { readonly type: 'heading'; readonly depth: number; readonly children: readonly InlineNode[] })
  | (Node & { readonly type: 'quote'; readonly children: readonly BlockNode[] })
  | (Node & { readonly type: 'list'; readonly start: number | null; readonly items: readonly ListItemNode[] })
  | (Node & {
      readonly type: 'table';
      readonly alignments: readonly Alignment[];
      readonly head: readonly TableCellNode[];
      readonly rows: readonly TableRowNode[];
    })
  | (Node & { readonly type: 'code'; readonly code: string; readonly language: string })
  | (Node & { readonly type: 'formula'; readonly source: string })
  | (Node & { readonly type: 'rule' });

export interface TableRowNode extends Node {
  readonly cells: readonly TableCellNode[];
}
