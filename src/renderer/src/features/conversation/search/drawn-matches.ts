import { lowercase, occurrences } from './text-search.ts';

/** What was said; not names, times, quotes and buttons around it. */
const WORDS = '.tevu-message-text';
const NOT_SAID = '.tevu-quoted-message, [aria-hidden="true"], button';
/** Each begins a line of its own. */
const LINES = 'p, li, td, th, h1, h2, h3, h4, h5, h6, pre, blockquote, div';

interface Piece {
  readonly node: Text;
  readonly start: number;
}

const textOf = (root: Element): { readonly text: string; readonly pieces: readonly Piece[] } => {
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
      const own = node.parentElement?.closest(LINES) ?? null;
      // The end of a line and the start of the next are two words.
      if (text !== '' && (isBroken || own !== line)) text += ' ';
      pieces.push({ node, start: text.length });
      text += node.data.replace(/\s/g, ' ');
      line = own;
      isBroken = false;
    }
  }
  return { text, pieces };
};

/** The places of a pattern in the words of a message, in their order. */
export const drawnMatches = (row: Element, pattern: string): Range[] =>
  [...row.querySelectorAll(WORDS)]
    .filter((words) => !words.closest(NOT_SAID))
    .flatMap((words) => {
      const { text, pieces } = textOf(words);
      const small = lowercase(text);
      let index = 0;
      const pieceAt = (place: number): Piece | undefined => {
        while ((pieces[index + 1]?.start ?? Number.POSITIVE_INFINITY) <= place) index += 1;
        return pieces[index];
      };
      return occurrences(small.text, pattern).flatMap((place) => {
        const last = place + pattern.length - 1;
        const start = small.starts?.[place] ?? place;
        const end = small.ends?.[last] ?? last + 1;
        const [first, final] = [pieceAt(start), pieceAt(end - 1)];
        if (!first || !final) return [];
        const range = document.createRange();
        range.setStart(first.node, Math.min(start - first.start, first.node.length));
        range.setEnd(final.node, Math.min(end - final.start, final.node.length));
        return [range];
      });
    });
