import { cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { type InlineMarker, inlineMarkers } from '@tevu/contracts/message-markers';
import { changeBetween, EditHistory, type TextChange } from './edit-history.ts';
import { type DrawToken, FieldContent, type TextRange, type TextSelection } from './field-content.ts';

export interface TextEdit extends TextRange {
  readonly text: string;
  /** Where the cursor goes; behind the new text, when absent. */
  readonly select?: TextSelection;
  /** Undo does not know of it. */
  readonly isUnrecorded?: boolean;
}
/** A place in the text that keeps its place while the person goes on writing, behind it too. */
export interface TextPlace {
  offset: number;
}

export interface TextEditorEvents {
  /** After every change, by whomever. */
  readonly onChange: (text: string) => void;
  /** A key for a new line. */
  readonly onLineBreak: () => void;
  /** Only a part of what was to come in had room. */
  readonly onShortened: () => void;
}

const LIMIT = INPUT_LIMITS.messageText;

/** The beginning of a text, without half a marker at its end. */
export const clipDraftText = (text: string, limit: number = LIMIT): string => {
  if (text.length <= limit) return text;
  const cut = inlineMarkers(text).find(({ start, end }) => start < limit && end > limit);
  return cut ? text.slice(0, cut.start) : cutText(text, limit);
};

/**
 * A field in which people write text with tokens. The browser types, composes and deletes inside plain text, which it does best;
 * whatever touches more than that (a token, a selection, a pasted text, undo) is a change of the text, made here. So a token can
 * only go whole, and undo brings it back.
 */
export class TextEditor {
  readonly #content: FieldContent;
  readonly #events: TextEditorEvents;
  readonly #history = new EditHistory();
  readonly #places = new Set<TextPlace>();
  #text = '';
  #selection: TextSelection = { anchor: 0, focus: 0 };
  /** As things stood when an input method began to compose. */
  #composition: { readonly text: string; readonly selection: TextSelection } | null = null;

  constructor(field: HTMLElement, drawToken: DrawToken, events: TextEditorEvents) {
    this.#content = new FieldContent(field, drawToken);
    this.#events = events;
    // In "plaintext-only" the browser would not tell which text it is about to change.
    field.contentEditable = 'true';
    field.addEventListener('keydown', (event) => this.#keyDown(event));
    field.addEventListener('beforeinput', (event) => this.#beforeInput(event));
    field.addEventListener('input', () => this.#takeBrowserEdit());
    field.addEventListener('compositionstart', () => this.#beginComposition());
    field.addEventListener('compositionend', () => this.#endComposition());
  }

  get text(): string {
    return this.#text;
  }
  /** Its chat is still on the screen. */
  get isShown(): boolean {
    return this.#content.field.isConnected;
  }
  get isComposing(): boolean {
    return this.#composition !== null;
  }
  /** Where the cursor stands, or stood before the focus went elsewhere. */
  get selection(): TextSelection {
    this.#selection = this.#content.selection ?? this.#selection;
    const inText = (offset: number): number => Math.min(offset, this.#text.length);
    return { anchor: inText(this.#selection.anchor), focus: inText(this.#selection.focus) };
  }
  get range(): TextRange {
    const { anchor, focus } = this.selection;
    return { start: Math.min(anchor, focus), end: Math.max(anchor, focus) };
  }

  select(selection: TextSelection): void {
    this.#selection = selection;
    this.#content.select(selection);
  }

  /** Another text altogether, such as the draft of another chat. */
  reset(text: string): void {
    if (text === this.#text) return;
    const hadCursor = this.#content.selection !== null;
    this.#history.clear();
    this.#text = text;
    this.#content.write(text);
    const end = { anchor: text.length, focus: text.length };
    if (hadCursor) this.select(end);
    else this.#selection = end;
  }

  edit({ start, end, text, select, isUnrecorded = false }: TextEdit): void {
    const room = LIMIT - (this.#text.length - (end - start));
    const inserted = clipDraftText(text, room);
    const before = this.selection;
    const behind = start + inserted.length;
    const after = select && inserted === text ? select : { anchor: behind, focus: behind };
    const removed = this.#text.slice(start, end);
    if (removed !== inserted && !isUnrecorded) this.#history.record({ at: start, removed, inserted, before, after });
    this.#apply(start, removed, inserted, after);
    if (inserted !== text) this.#events.onShortened();
  }

  insert(text: string): void {
    this.edit({ ...this.range, text });
  }

  undo(): void {
    const step = this.#history.undo();
    if (step) this.#apply(step.at, step.removed, step.inserted, step.after);
  }
  redo(): void {
    const step = this.#history.redo();
    if (step) this.#apply(step.at, step.removed, step.inserted, step.after);
  }

  /** Until it is let go, the place moves with the text around it. */
  follow(offset: number): TextPlace & Disposable {
    const place = { offset, [Symbol.dispose]: () => void this.#places.delete(place) };
    this.#places.add(place);
    return place;
  }

  /** Shows the element at a place without being text, until it is let go. */
  mark(offset: number, element: HTMLElement): Disposable {
    const { selection } = this;
    this.#content.addMark(offset, element);
    if (this.#content.selection) this.select(selection);
    return { [Symbol.dispose]: () => element.remove() };
  }

  rangeOf(token: HTMLElement): TextRange {
    return { start: this.#content.offsetOf(token, 0, 'start'), end: this.#content.offsetOf(token, 0) };
  }
  markerOf(token: HTMLElement): InlineMarker | undefined {
    return inlineMarkers(token.dataset.marker ?? '')[0];
  }

  #apply(at: number, removed: string, inserted: string, after: TextSelection): void {
    this.#content.replace({ start: at, end: at + removed.length }, inserted);
    this.#text = this.#text.slice(0, at) + inserted + this.#text.slice(at + removed.length);
    this.select(after);
    this.#tell({ at, removed, inserted });
  }

  #tell({ at, removed, inserted }: TextChange): void {
    for (const place of this.#places) {
      if (place.offset <= at) continue;
      const isBehind = place.offset >= at + removed.length;
      place.offset = isBehind ? place.offset + inserted.length - removed.length : at;
    }
    this.#events.onChange(this.#text);
  }

  /** The browser's own undo has nothing to undo, and then says nothing. */
  #keyDown(event: KeyboardEvent): void {
    if (event.altKey || !(event.ctrlKey || event.metaKey) || this.isComposing) return;
    const key = event.key.toLowerCase();
    if (key !== 'z' && !(key === 'y' && event.ctrlKey)) return;
    event.preventDefault();
    if (key === 'y' || event.shiftKey) this.redo();
    else this.undo();
  }

  /** The token that a key deletes. Left to itself, the browser takes a line break before the token too. */
  #tokenForKey(inputType: string): InlineMarker | undefined {
    const { start, end } = this.range;
    const [, direction] = /^delete(?:Content|Word)(Backward|Forward)$/.exec(inputType) ?? [];
    if (direction === undefined || start !== end) return undefined;
    return inlineMarkers(this.#text).find((token) => (direction === 'Forward' ? token.start : token.end) === start);
  }

  #beforeInput(event: InputEvent): void {
    const { inputType } = event;
    const { range } = this;
    if (event.isComposing || this.isComposing || inputType === 'insertCompositionText') return;
    const token = this.#tokenForKey(inputType);
    if (token) {
      event.preventDefault();
      this.edit({ start: token.start, end: token.end, text: '' });
      return;
    }
    const [target] = event.getTargetRanges();
    const start = target ? this.#content.offsetOf(target.startContainer, target.startOffset, 'start') : range.start;
    const end = target ? this.#content.offsetOf(target.endContainer, target.endOffset) : range.end;
    const text = event.data ?? event.dataTransfer?.getData('text/plain') ?? '';
    const isInsideText =
      target?.startContainer instanceof Text &&
      target.startContainer === target.endContainer &&
      target.startContainer.length + text.length > end - start;
    const isWriting = inputType === 'insertText' || inputType === 'insertReplacementText';
    const isDeleting = inputType.startsWith('delete');

    if (isInsideText && (isDeleting || isWriting) && this.#text.length + text.length <= LIMIT) return;
    event.preventDefault();
    if (inputType === 'historyUndo') this.undo();
    else if (inputType === 'historyRedo') this.redo();
    else if (inputType === 'insertLineBreak' || inputType === 'insertParagraph') this.#events.onLineBreak();
    else if (isWriting) this.edit({ start, end, text });
    else if (isDeleting && end > start) this.edit({ start, end, text: '' });
    // Only a mark stood there: the key means the letter beyond it.
    else if (inputType === 'deleteContentBackward') {
      const [letter = ''] = [...this.#text.slice(0, start)].slice(-1);
      this.edit({ start: start - letter.length, end: start, text: '' });
    }
  }

  #takeBrowserEdit(): void {
    const before = this.#selection;
    const change = this.#readChange();
    if (this.isComposing) return;
    if (change) this.#history.record({ ...change, before, after: this.selection });
    this.#tidy();
  }

  #readChange(): TextChange | null {
    const text = this.#content.read();
    const change = changeBetween(this.#text, text);
    this.#text = text;
    if (change) this.#tell(change);
    return change;
  }

  /** The browser composes over selected text, but not over a selected token. */
  #beginComposition(): void {
    const { text, selection, range } = this;
    this.#composition = { text, selection };
    if (range.end === range.start) return;
    this.#apply(range.start, text.slice(range.start, range.end), '', { anchor: range.start, focus: range.start });
  }

  #endComposition(): void {
    const began = this.#composition;
    this.#composition = null;
    this.#readChange();
    const change = began && changeBetween(began.text, this.#text);
    if (!began || !change) return;
    this.#history.record({ ...change, before: began.selection, after: this.selection });
    this.#tidy();
    const surplus = this.#text.length - LIMIT;
    if (surplus <= 0) return;
    const end = change.at + change.inserted.length;
    this.edit({ start: Math.max(change.at, end - surplus), end, text: '' });
    this.#events.onShortened();
  }

  #tidy(): void {
    const after = this.selection;
    if (this.#content.tidy()) this.select(after);
  }
}
