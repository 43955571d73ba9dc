import type { Token, Tokens, TokensList } from 'marked';
import { withoutMarkPiles } from '../drawing/mark-piles.ts';
import { decodeEntities } from './entities.ts';
import { keepNodes } from './keep-nodes.ts';
import { DEEPEST, type FormulaToken, inlineTokens, lexBlocks, type TagToken } from './lexer.ts';
import type { Alignment, BlockNode, InlineNode, ListItemNode, TableCellNode, TableRowNode } from './message-nodes.ts';
import { withoutOpenEmphasis } from './open-emphasis.ts';

type OwnToken = FormulaToken | TagToken;
type AnyToken =
  | OwnToken
  | Tokens.Blockquote
  | Tokens.Br
  | Tokens.Checkbox
  | Tokens.Code
  | Tokens.Codespan
  | Tokens.Def
  | Tokens.Del
  | Tokens.Em
  | Tokens.Escape
  | Tokens.Heading
  | Tokens.Hr
  | Tokens.HTML
  | Tokens.Image
  | Tokens.Link
  | Tokens.List
  | Tokens.ListItem
  | Tokens.Paragraph
  | Tokens.Space
  | Tokens.Strong
  | Tokens.Table
  | Tokens.Text;

/** Agents break lines in table cells this way. All other markup of a message is text. */
const lineBreak = /^<br\s*\/?>$/i;

/** Marks that words of a growing run are only beginning. */
const inlineText = (token: Tokens.Text, isOpen: boolean, before: string | undefined): string => {
  const text = decodeEntities(token.text);
  return isOpen ? withoutOpenEmphasis(text, before) : text;
};

const joined = (nodes: readonly InlineNode[]): InlineNode[] => {
  const result: InlineNode[] = [];
  for (const node of nodes) {
    const last = result.at(-1);
    if (last?.type === 'text' && node.type === 'text') {
      result[result.length - 1] = { ...node, raw: last.raw + node.raw, text: last.text + node.text };
    } else {
      result.push(node);
    }
  }
  return result;
};

const inlineNodes = (run: Token[] = [], isRunOpen = false, depth = 0): readonly InlineNode[] => {
  const tokens = inlineTokens(run) as readonly AnyToken[];
  return joined(
    tokens.flatMap((token, index): InlineNode | [] => {
      const isOpen = isRunOpen && index === tokens.length - 1;
      const node = { raw: token.raw, isOpen };
      const inside = (words: Token[] | undefined, isInsideOpen = false): readonly InlineNode[] =>
        depth < DEEPEST ? inlineNodes(words, isInsideOpen, depth + 1) : [{ ...node, type: 'text', text: token.raw }];
      switch (token.type) {
        case 'text':
          if (token.tokens) return { ...node, type: 'text', text: plainText(inlineNodes(token.tokens)) };
          return { ...node, type: 'text', text: inlineText(token, isRunOpen, tokens[index - 1]?.raw.at(-1)) };
        case 'escape':
          return { ...node, type: 'text', text: token.text };
        case 'html':
          return lineBreak.test(token.raw) ? { ...node, type: 'break' } : { ...node, type: 'text', text: token.raw };
        case 'br':
          return { ...node, type: 'break' };
        case 'codespan':
          return { ...node, type: 'code', text: token.text };
        case 'strong':
          return { ...node, type: 'strong', children: inside(token.tokens, isOpen) };
        case 'em':
          return { ...node, type: 'emphasis', children: inside(token.tokens, isOpen) };
        case 'del':
          return { ...node, type: 'deleted', children: inside(token.tokens, isOpen) };
        case 'link': {
          const target = token.autolink ? token.href : decodeEntities(token.href);
          return { ...node, type: 'link', target, children: inside(token.tokens) };
        }
        case 'image':
          return { ...node, type: 'picture', address: decodeEntities(token.href), description: decodeEntities(token.text) };
        case 'formula':
          return { ...node, type: 'formula', source: token.source, isDisplay: token.isDisplay };
        case 'tag':
          return { ...node, type: 'tag', text: token.raw };
        default:
          return [];
      }
    }),
  );
};

/** What the words of a run are, found out when they are drawn. */
const words = (run: Token[] | undefined, isOpen: boolean): { readonly children: readonly InlineNode[] } => {
  let nodes: readonly InlineNode[] | undefined;
  return {
    get children() {
      nodes ??= inlineNodes(run, isOpen);
      return nodes;
    },
  };
};

/** The words of a run, without their looks. */
export const plainText = (nodes: readonly InlineNode[]): string =>
  nodes
    .map((node) => {
      if ('children' in node) return plainText(node.children);
      if ('text' in node) return node.text;
      if (node.type === 'picture') return node.description;
      return node.type === 'break' ? '\n' : node.raw;
    })
    .join('');

const isShown = ({ type }: Token): boolean => type !== 'space' && type !== 'def';
const lastShown = (tokens: readonly Token[]): number => tokens.findLastIndex(isShown);

const blockNodes = (tokens: readonly Token[], isOpen: boolean): readonly BlockNode[] => {
  const last = isOpen ? lastShown(tokens) : -1;
  return tokens.flatMap((token, index) => blockNode(token, index === last) ?? []);
};

const listItem = (item: Tokens.ListItem, isOpen: boolean): ListItemNode => ({
  raw: item.raw,
  isOpen,
  isDone: item.task ? item.checked === true : null,
  children: blockNodes(item.tokens, isOpen),
});

/** The cell of the last row that is being written, or -1 when that row is whole. */
export const activeStreamingTableCellIndex = (table: Tokens.Table): number => {
  if (table.rows.length === 0 || /\n[ \t]*$/.test(table.raw)) return -1;
  const line = table.raw.slice(table.raw.lastIndexOf('\n') + 1).trim();
  const bars = [...line.matchAll(/\\[\s\S]|\|/g)].filter(([mark]) => mark === '|');
  if (line === '' || bars.at(-1)?.index === line.length - 1) return -1;
  const cell = bars.length - (line.startsWith('|') ? 1 : 0);
  return cell < (table.rows.at(-1)?.length ?? 0) ? cell : -1;
};

const tableCell = (cell: Tokens.TableCell, isOpen: boolean): TableCellNode =>
  Object.assign(words(cell.tokens, isOpen), { raw: cell.text, isOpen });

const tableRow = (cells: readonly Tokens.TableCell[], openCell: number): TableRowNode => ({
  raw: cells.map(({ text }) => text).join('\n'),
  isOpen: openCell >= 0,
  cells: cells.map((cell, index) => tableCell(cell, index === openCell)),
});

const blockNode = (token: Token, isOpen: boolean): BlockNode | undefined => {
  const known = token as AnyToken;
  const node = { raw: known.raw, isOpen };
  switch (known.type) {
    case 'paragraph':
    case 'text':
      return Object.assign(words(known.tokens ?? [known], isOpen), node, { type: 'paragraph' as const });
    case 'heading':
      return Object.assign(words(known.tokens, isOpen), node, { type: 'heading' as const, depth: known.depth });
    case 'blockquote':
      return { ...node, type: 'quote', children: blockNodes(known.tokens, isOpen) };
    case 'list': {
      const start = known.ordered ? Number(known.start === '' ? 1 : known.start) : null;
      const items = known.items.map((item, index) => listItem(item, isOpen && index === known.items.length - 1));
      return { ...node, type: 'list', start, items };
    }
    case 'table': {
      const openCell = isOpen ? activeStreamingTableCellIndex(known) : -1;
      return {
        ...node,
        type: 'table',
        alignments: known.align.map((alignment): Alignment => alignment ?? 'left'),
        head: known.header.map((cell) => tableCell(cell, false)),
        rows: known.rows.map((cells, index) => tableRow(cells, index === known.rows.length - 1 ? openCell : -1)),
      };
    }
    case 'code':
      return { ...node, type: 'code', code: known.text, language: known.lang ?? '' };
    case 'formula':
      return { ...node, type: 'formula', source: known.source };
    case 'hr':
      return { ...node, type: 'rule' };
    case 'html': {
      const text = known.raw.replace(/\n+$/, '');
      return { ...node, type: 'paragraph', children: [{ raw: text, isOpen, type: 'text', text }] };
    }
    default:
      return undefined;
  }
};

/** A text and what it says. Give it back with the grown text: whatever is finished stays the same objects. */
export interface ParsedMessage {
  readonly text: string;
  readonly blocks: readonly BlockNode[];
  readonly tokens: readonly Token[];
  readonly isGrowing: boolean;
  /** A link definition changes how every other block may read. */
  readonly hasDefinitions: boolean;
}

/** Whether a line without words begins here. The lexer also keeps apart the spaces that end a line. */
const isBlankLine = (tokens: readonly Token[], index: number): boolean => {
  const token = tokens[index];
  return token?.type === 'space' && /\n[ \t]*\n/.test((tokens[index - 1]?.raw.at(-1) ?? '\n') + token.raw);
};

/** "2" may become "2. ", which goes on with the list above it. */
const listMark = /^\s*(?:\d{1,9}[.)]?|[-+*])\s*$/;

/** How many tokens no further text can change: those before the blank line in front of the last block. */
const settledTokens = ({ tokens }: ParsedMessage): number => {
  const blankLineBefore = (end: number): number => {
    let place = end;
    while (place > 0 && !isBlankLine(tokens, place)) place -= 1;
    return Math.max(place, 0);
  };
  const last = tokens.findLastIndex(({ type }) => type !== 'space');
  const settled = blankLineBefore(last);
  const isListOpen = tokens[settled - 1]?.type === 'list' && listMark.test(tokens[last]?.raw ?? '');
  return isListOpen ? blankLineBefore(settled - 1) : settled;
};

const lengthOf = (tokens: readonly Token[]): number => tokens.reduce((length, { raw }) => length + raw.length, 0);
const hasLinks = (tokens: TokensList): boolean => Object.keys(tokens.links).length > 0;

/** "[label](https://exam" is a link whose end is on its way: until then it is its label. */
const unfinishedLink = /!?\[([^\][\n]*)\]\([^()\s]*$/;

const LEXER_CACHE_LIMIT = 200;
/** Finished texts, so that a message that comes back into view, or shows twice, is not read again. */
const finishedTexts = new Map<string, ParsedMessage>();

/** Reads a text; with the reading of its beginning only what came since. */
export const parseMessage = (source: string, isGrowing = false, before?: ParsedMessage): ParsedMessage => {
  const known = isGrowing ? undefined : finishedTexts.get(source);
  if (known && !before) return known;
  const parsed = readMessage(source, isGrowing, before);
  if (!isGrowing) {
    if (finishedTexts.size >= LEXER_CACHE_LIMIT) finishedTexts.delete(finishedTexts.keys().next().value ?? '');
    finishedTexts.set(source, parsed);
  }
  return parsed;
};

/** The reading itself, which remembers nothing. */
export const readMessage = (source: string, isGrowing: boolean, before?: ParsedMessage): ParsedMessage => {
  const text = withoutMarkPiles(source.includes('\r') ? source.replace(/\r\n?/g, '\n') : source);
  const lex = (from: number): TokensList => {
    const rest = text.slice(from);
    return lexBlocks(isGrowing ? rest.replace(unfinishedLink, '$1') : rest, isGrowing);
  };
  const earlier = before && !before.hasDefinitions && text.startsWith(before.text) ? before : undefined;

  let settled = earlier?.isGrowing ? earlier.tokens.slice(0, settledTokens(earlier)) : [];
  let rest = lex(lengthOf(settled));
  if (settled.length > 0 && hasLinks(rest)) {
    settled = [];
    rest = lex(0);
  }
  const hasDefinitions = hasLinks(rest);
  const last = isGrowing ? lastShown(rest) : -1;
  const blocks = rest.flatMap((token, index) => blockNode(token, index === last) ?? []);
  const known = earlier && !hasDefinitions ? earlier.blocks : [];
  const finished = settled.filter(isShown).length;
  return {
    text,
    isGrowing,
    hasDefinitions,
    tokens: [...settled, ...rest],
    blocks: [...known.slice(0, finished), ...keepNodes(known.slice(finished), blocks)],
  };
};
