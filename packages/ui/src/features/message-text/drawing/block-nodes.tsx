/*
 * Draws the block nodes of a parsed message as HTML elements. BlockNodes walks a list by position
 * and gives each node to Block, which looks up the component for the node's type in `drawings`.
 * Quotes and list items call BlockNodes again for their children, so the elements nest as deep as
 * the data does. Paragraphs, headings and table cells end that descent by passing their children
 * to InlineNodes. The same `on` goes down unchanged through all these levels.
 */
import { type Component, createMemo, Index, type JSX, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { useText } from '../../../text.tsx';
import { MessageCode } from '../code/message-code.tsx';
import { BlockFormula } from '../formulas/formula.tsx';
import type { BlockNode, ListItemNode, TableCellNode } from '../markdown/message-nodes.ts';
import { plainText } from '../markdown/parse.ts';
import type { Drawing } from './drawing.ts';
import { InlineNodes } from './inline-nodes.tsx';

/**
 * Picks the one member of the union with this `type`, so that NodeOf<'table'> has `head`, `rows`
 * and `alignments` without a cast.
 */
type NodeOf<Type extends BlockNode['type']> = Extract<BlockNode, { type: Type }>;
type Draw<Type extends BlockNode['type']> = Component<{ node: NodeOf<Type>; on: Drawing }>;

/** The place where the text grows: the style sheet puts a caret there. */
const writing = (node: { isOpen: boolean }) => (node.isOpen ? '' : undefined);

const Paragraph: Draw<'paragraph'> = (props) => (
  <p data-writing={writing(props.node)}>
    <InlineNodes nodes={props.node.children} on={props.on} />
  </p>
);

/** Titles of a message stand below those of the page, whatever depth they were given. */
const Heading: Draw<'heading'> = (props) => (
  <Dynamic component={`h${Math.min(props.node.depth + 2, 6)}`} data-depth={props.node.depth} data-writing={writing(props.node)}>
    <InlineNodes nodes={props.node.children} on={props.on} />
  </Dynamic>
);

/**
 * `isDone` has three states: null is an ordinary item without a box, while true and false both
 * give a box, ticked or not. Testing it for truth alone would drop the boxes of open tasks.
 */
const ListItem = (props: { item: ListItemNode; on: Drawing }) => {
  // The box needs a name of its own for screen readers. It takes the words of the first paragraph;
  // an item that is empty or begins with another kind of block gives its raw source instead.
  const words = (): string => {
    const first = props.item.children[0];
    return first?.type === 'paragraph' ? plainText(first.children) : props.item.raw;
  };
  return (
    <li data-task={props.item.isDone === null ? undefined : ''}>
      <Show when={props.item.isDone !== null}>
        <input type="checkbox" disabled checked={props.item.isDone === true} aria-label={words()} />
      </Show>
      <BlockNodes nodes={props.item.children} on={props.on} />
    </li>
  );
};

/**
 * A `start` of null makes a bulleted list, any number an ordered one. The `start` attribute is
 * left out for 1, which is what HTML counts from anyway. The style sheet gets the number before
 * the first and the digit count of the last: a list from 8 with 5 items ends at 12, so `--first`
 * is 7 and `--digits` is 2.
 */
const List: Draw<'list'> = (props) => (
  <Dynamic
    component={props.node.start === null ? 'ul' : 'ol'}
    start={props.node.start !== null && props.node.start !== 1 ? props.node.start : undefined}
    style={
      props.node.start === null
        ? undefined
        : {
            '--first': props.node.start === 1 ? undefined : `${props.node.start - 1}`,
            '--digits': `${String(props.node.start + props.node.items.length - 1).length}`,
          }
    }
  >
    <Index each={props.node.items}>{(item) => <ListItem item={item()} on={props.on} />}</Index>
  </Dynamic>
);

/**
 * Some marks are listed twice because they also occur with an invisible variation selector behind
 * them, which makes a different string for the set.
 */
const yes = new Set(['✓', '✔', '✔️', '✅', '☑']);
const no = new Set(['✗', '✘', '✕', '✖', '✖️', '❌', '×', '–', '—', '-']);
/**
 * The whole trimmed cell must be one mark: ' ✓ ' is a yes, but '✓ partly' gives undefined, as does
 * an empty text. A single such cell behind the first column keeps the table from being a
 * comparison.
 */
const markOf = (cell: TableCellNode): 'yes' | 'no' | undefined => {
  const text = plainText(cell.children).trim();
  if (yes.has(text)) return 'yes';
  return no.has(text) ? 'no' : undefined;
};
/** Whether a table tells what has what: behind the names stand only marks. */
const isComparison = ({ head, rows }: NodeOf<'table'>): boolean =>
  head.length > 2 && rows.length > 0 && rows.every(({ cells }) => cells.slice(1).every((cell) => markOf(cell) !== undefined));

/**
 * Serves the head and the body. Only body cells tell where the text grows and carry marks, and
 * column 0 gets no mark because it holds the names.
 */
const Cells = (props: {
  cells: readonly TableCellNode[];
  table: NodeOf<'table'>;
  isHead?: boolean;
  isComparison?: boolean;
  on: Drawing;
}) => (
  <Index each={props.cells}>
    {(cell, column) => {
      const content = (): JSX.Element => <InlineNodes nodes={cell().children} on={props.on} />;
      // A column without an entry in the table's alignments stands to the left.
      const alignment = () => props.table.alignments[column] ?? 'left';
      return props.isHead ? (
        <th data-align={alignment()}>{content()}</th>
      ) : (
        <td
          data-align={alignment()}
          data-writing={writing(cell())}
          data-mark={props.isComparison && column > 0 ? markOf(cell()) : undefined}
        >
          {content()}
        </td>
      );
    }}
  </Index>
);

const Table: Draw<'table'> = (props) => {
  const { t } = useText();
  // The check may visit each cell of the table, and the label, the attribute and the rows all read
  // its result, so it is kept in a memo. It can change as rows come: with a head of three cells, a
  // row of 'A', '✓', '–' compares, and a later row of 'B', '✓', 'soon' ends that.
  const compares = createMemo(() => isComparison(props.node));
  return (
    <div class="tevu-message-table">
      <table aria-label={t(compares() ? 'chat.table.comparison' : 'chat.table.data')} data-compares={compares() ? '' : undefined}>
        <thead>
          <tr>
            <Cells cells={props.node.head} table={props.node} isHead on={props.on} />
          </tr>
        </thead>
        <tbody>
          <Index each={props.node.rows}>
            {(row) => (
              <tr>
                <Cells cells={row().cells} table={props.node} isComparison={compares()} on={props.on} />
              </tr>
            )}
          </Index>
        </tbody>
      </table>
    </div>
  );
};

/**
 * The mapped type asks for a component for each block type, so a type added to BlockNode does not
 * compile until it is drawn here.
 */
const drawings: { readonly [Type in BlockNode['type']]: Draw<Type> } = {
  paragraph: Paragraph,
  heading: Heading,
  quote: (props) => (
    <blockquote>
      <BlockNodes nodes={props.node.children} on={props.on} />
    </blockquote>
  ),
  list: List,
  table: Table,
  code: (props) => (
    <MessageCode code={props.node.code} language={props.node.language} isGrowing={props.node.isOpen} on={props.on} />
  ),
  formula: (props) => <BlockFormula source={props.node.source} isGrowing={props.node.isOpen} />,
  rule: () => <hr />,
};

/**
 * TypeScript cannot see that the component and the node belong together, hence the cast; it holds
 * because the key is read from the same node. When the type at a place changes, Dynamic puts in
 * the other component, and as long as it stays the same the elements stay too.
 */
export const Block = (props: { node: BlockNode; on: Drawing }) => (
  <Dynamic component={drawings[props.node.type] as Component<{ node: BlockNode; on: Drawing }>} node={props.node} on={props.on} />
);

/**
 * Index goes by position: a new node object at a place updates the component there. With For,
 * which goes by identity, each new object would build its elements again.
 */
export const BlockNodes = (props: { nodes: readonly BlockNode[]; on: Drawing }) => (
  <Index each={props.nodes}>{(node) => <Block node={node()} on={props.on} />}</Index>
);
