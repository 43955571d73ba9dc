import type { Place } from '@tevu/ui/features/message-list/create-message-list.ts';
import { lowercase, occurrences } from './text-search.ts';

/** What was said; not names, times, quotes and buttons around it. */
const WORDS = '.tevu-message-text';
const NOT_SAID = '.tevu-quoted-message, [aria-hidden="true"], button';
/** Each begins a line of its own. */
const LINES = new Set(['P', 'LI', 'TD', 'TH', 'H1', 'H2', 'H3', 'H4', 'H5', 'H6', 'PRE', 'BLOCKQUOTE', 'DIV']);

interface Piece {
  readonly node: Text;
  readonly start: number;
}
/** The text of a paragraph, a table or another part of a message. */
interface Block {
  readonly text: string;
  /** For a text whose letters changed their number when they were made small. */
  readonly starts?: readonly number[] | undefined;
  readonly ends?: readonly number[] | undefined;
  readonly pieces: readonly Piece[];
}

/** A long answer is read once, not with every word that is added at its end. */
let blocks = new WeakMap<Element, Block>();
/** Before a search, because nobody followed what changed until then. */
export const forgetAll = (): void => {
  blocks = new WeakMap();
};

const lineOf = (node: Text): Element | null => {
  let element = node.parentElement;
  while (element && !LINES.has(element.tagName)) element = element.parentElement;
  return element;
};

const readBlock = (root: Element): Block => {
  const pieces: Piece[] = [];
  let text = '';
  let line: Element | null = null;
  let isBroken = false;
  const walker = document.createTreeWalker(root, NodeFilter.SHOW_TEXT | NodeFilter.SHOW_ELEMENT, (node) => {
    if (node instanceof Text) return NodeFilter.FILTER_ACCEPT;
    if ((node as Element).matches(NOT_SAID)) return NodeFilter.FILTER_REJECT;
    return (node as Element).tagName === 'BR' ? NodeFilter.FILTER_ACCEPT : NodeFilter.FILTER_SKIP;
  });
  for (let node = walker.nextNode(); node; node = walker.nextNode()) {
    if (!(node instanceof Text)) isBroken = true;
    else if (node.data !== '') {
      const own = lineOf(node);
      // The end of a line and the start of the next are two words.
      if (text !== '' && (isBroken || own !== line)) text += ' ';
      pieces.push({ node, start: text.length });
      text += node.data;
      line = own;
      isBroken = false;
    }
  }
  return { ...lowercase(text.replace(/\s/g, ' ')), pieces };
};
const blockOf = (element: Element): Block => {
  const known = blocks.get(element);
  if (known) return known;
  const block = readBlock(element);
  blocks.set(element, block);
  return block;
};

/** During a search, whatever changes in the page. */
export const forgetChanged = (changes: readonly MutationRecord[]): void => {
  for (const { target } of changes) {
    let element = target instanceof Element ? target : target.parentElement;
    while (element && !element.parentElement?.matches(WORDS)) element = element.parentElement;
    if (element) blocks.delete(element);
  }
};

const rangeIn = ({ pieces, starts, ends }: Block, place: number, length: number): Range => {
  const last = place + length - 1;
  const [start, end] = [starts?.[place] ?? place, ends?.[last] ?? last + 1];
  const pieceAt = (at: number): Piece => pieces.findLast((piece) => piece.start <= at)!;
  const [first, final] = [pieceAt(start), pieceAt(end - 1)];
  const range = document.createRange();
  range.setStart(first.node, Math.min(start - first.start, first.node.length));
  range.setEnd(final.node, Math.min(end - final.start, final.node.length));
  return range;
};

const blocksIn = (row: Element): Element[] =>
  [...row.querySelectorAll(WORDS)].flatMap((words) => (words.closest(NOT_SAID) ? [] : [...words.children]));

/** The places of a pattern in those parts of a message that `isWanted`. */
export const drawnMatches = (row: Element, pattern: string, isWanted: (block: Element) => boolean): Range[] =>
  blocksIn(row)
    .filter(isWanted)
    .flatMap((element) => {
      const block = blockOf(element);
      return occurrences(block.text, pattern).map((place) => rangeIn(block, place, pattern.length));
    });

/** Reads no more of a long answer than it must. */
const lastDrawnMatch = (row: Element, pattern: string): Range | undefined => {
  for (const element of blocksIn(row).reverse()) {
    const block = blockOf(element);
    const place = occurrences(block.text, pattern).at(-1);
    if (place !== undefined) return rangeIn(block, place, pattern.length);
  }
  return undefined;
};

/** One place of a pattern in a message, counted from 0; the last one for a number beyond it. */
export const drawnMatch = (row: Element, pattern: string, index: number): Range | undefined => {
  if (index === Number.POSITIVE_INFINITY) return lastDrawnMatch(row, pattern);
  let before = 0;
  let last: Range | undefined;
  for (const element of blocksIn(row)) {
    const block = blockOf(element);
    const places = occurrences(block.text, pattern);
    const place = places[Math.min(index - before, places.length - 1)];
    if (place !== undefined) last = rangeIn(block, place, pattern.length);
    before += places.length;
    if (before > index) break;
  }
  return last;
};

/** Puts the words into the middle. */
export const centreOf = (range: Range): Place => {
  let below = 0;
  return (element, view) => {
    const words = range.getBoundingClientRect();
    // Words may have been drawn anew since: they stand where they stood.
    if (words.height > 0) below = words.top - element.top;
    return view.height / 2 - below;
  };
};
