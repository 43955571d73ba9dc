import { type InlineMarker, inlineMarkers } from '@tevu/contracts/message-markers';

export interface TextRange {
  readonly start: number;
  readonly end: number;
}
/** Where the cursor stands; a range between its two ends when something is selected. */
export interface TextSelection {
  readonly anchor: number;
  readonly focus: number;
}
interface Point {
  readonly node: Node;
  readonly offset: number;
}

export type DrawToken = (marker: InlineMarker) => HTMLElement;

/** Long texts are several nodes: the browser measures the whole node in which somebody types. */
const NODE_LENGTH = 2000;

const textPieces = function* (text: string): Generator<string> {
  let from = 0;
  while (text.length - from > NODE_LENGTH) {
    const lineEnd = text.indexOf('\n', from + NODE_LENGTH) + 1;
    if (lineEnd === 0) break;
    yield text.slice(from, lineEnd);
    from = lineEnd;
  }
  if (from < text.length) yield text.slice(from);
};

/**
 * What stands in the editor's field, as text: text nodes, tokens (elements that cannot be edited, one for each inline marker)
 * and one line break at the end, which gives an empty last line its height. All offsets count in the text, where a token is as
 * long as its marker: so nothing can point into one.
 */
export class FieldContent {
  readonly field: HTMLElement;
  readonly #drawToken: DrawToken;

  constructor(field: HTMLElement, drawToken: DrawToken) {
    this.field = field;
    this.#drawToken = drawToken;
    this.write('');
  }

  read(): string {
    let text = '';
    for (const node of this.field.childNodes) text += this.#textOf(node);
    return text;
  }

  write(text: string): void {
    this.field.replaceChildren(...this.#draw(text), document.createElement('br'));
  }

  /** The range must not begin or end inside a marker. */
  replace({ start, end }: TextRange, text: string): void {
    const from = this.#pointAt(start);
    const to = this.#pointAt(end);
    const isPlain = !text.includes('@[') && text.length < NODE_LENGTH;
    if (isPlain && from.node instanceof Text && from.node === to.node && text.length + from.node.length > end - start) {
      from.node.replaceData(from.offset, end - start, text);
      return;
    }
    const range = document.createRange();
    range.setStart(from.node, from.offset);
    range.setEnd(to.node, to.offset);
    range.deleteContents();
    const drawn = document.createDocumentFragment();
    drawn.append(...this.#draw(text));
    range.insertNode(drawn);
    this.tidy();
  }

  /** Shows something at a place where the text goes on as if it were not there. What is written at that place stands behind it. */
  addMark(offset: number, mark: HTMLElement): void {
    mark.contentEditable = 'false';
    mark.dataset.marker = '';
    const { node, offset: place } = this.#pointAt(offset);
    const range = document.createRange();
    range.setStart(node, place);
    range.insertNode(mark);
  }

  /** The browser's own edits leave empty nodes, and take or double the last line break. Answers whether all was drawn anew. */
  tidy(): boolean {
    for (const node of [...this.field.childNodes]) if (node instanceof Text && node.length === 0) node.remove();
    const isTidy = [...this.field.childNodes].every(
      (node) => node instanceof Text || isToken(node) || (node instanceof HTMLBRElement && node === this.field.lastChild),
    );
    if (!isTidy) this.write(this.read());
    else if (!(this.field.lastChild instanceof HTMLBRElement)) this.field.append(document.createElement('br'));
    return !isTidy;
  }

  /** Null when the cursor is elsewhere. */
  get selection(): TextSelection | null {
    const { anchorNode, anchorOffset, focusNode, focusOffset } = getSelection() ?? {};
    if (!anchorNode || !focusNode || !this.field.contains(anchorNode) || !this.field.contains(focusNode)) return null;
    return { anchor: this.offsetOf(anchorNode, anchorOffset ?? 0), focus: this.offsetOf(focusNode, focusOffset ?? 0) };
  }

  select({ anchor, focus }: TextSelection): void {
    const from = this.#pointAt(anchor);
    const to = this.#pointAt(focus);
    getSelection()?.setBaseAndExtent(from.node, from.offset, to.node, to.offset);
  }

  /** Inside a token, `edge` says which side counts. */
  offsetOf(node: Node, offset: number, edge: 'start' | 'end' = 'end'): number {
    if (node === this.field) return this.#lengthBefore(this.field.childNodes[offset] ?? null);
    let child = node;
    while (child.parentNode && child.parentNode !== this.field) child = child.parentNode;
    const before = this.#lengthBefore(child);
    if (child instanceof Text) return before + offset;
    return edge === 'start' ? before : before + this.#textOf(child).length;
  }

  #lengthBefore(child: Node | null): number {
    let length = 0;
    for (const node of this.field.childNodes) {
      if (node === child) break;
      length += this.#textOf(node).length;
    }
    return length;
  }

  #pointAt(offset: number): Point {
    let rest = offset;
    for (const [index, node] of [...this.field.childNodes].entries()) {
      if (node instanceof Text) {
        if (rest < node.length || (rest === node.length && !isMark(node.nextSibling))) return { node, offset: rest };
        rest -= node.length;
      } else if (isMark(node)) continue;
      else if (rest === 0) return { node: this.field, offset: index };
      else rest -= this.#textOf(node).length;
    }
    return { node: this.field, offset: Math.max(0, this.field.childNodes.length - 1) };
  }

  #textOf(node: Node): string {
    if (node instanceof Text) return node.data;
    if (isToken(node)) return node.dataset.marker ?? '';
    if (node instanceof HTMLBRElement) return node === this.field.lastChild ? '' : '\n';
    return node.textContent ?? '';
  }

  #draw(text: string): Node[] {
    const nodes: Node[] = [];
    const append = (plain: string) => {
      for (const piece of textPieces(plain)) nodes.push(new Text(piece));
    };
    let drawn = 0;
    for (const marker of inlineMarkers(text)) {
      // A friend's name stays plain text.
      if (marker.kind === 'friend') continue;
      append(text.slice(drawn, marker.start));
      nodes.push(this.#token(marker, text.slice(marker.start, marker.end)));
      drawn = marker.end;
    }
    append(text.slice(drawn));
    return nodes;
  }

  #token(marker: InlineMarker, written: string): HTMLElement {
    const token = this.#drawToken(marker);
    token.contentEditable = 'false';
    token.dataset.marker = written;
    return token;
  }
}

const isMark = (node: Node | null): boolean => node instanceof HTMLElement && node.dataset.marker === '';
const isToken = (node: Node): node is HTMLElement => node instanceof HTMLElement && node.dataset.marker !== undefined;
