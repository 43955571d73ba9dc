/**
 * The items of one turn, from what a program says and does piece by piece. Words followed by a step were narration; the last ones
 * are the answer. Until then nobody can know, so all are shown at once and get their phase when they end.
 */
import type { ProviderNotification, ThreadItem } from './contract.ts';

interface OpenText {
  readonly id: string;
  text: string;
}

export class TurnItems {
  readonly #place: { readonly threadId: string; readonly turnId: string };
  readonly #tell: (notification: ProviderNotification) => void;
  readonly #tools = new Map<string, ThreadItem>();
  #answer: OpenText | null = null;
  #thought: OpenText | null = null;
  #answers = 0;
  #thoughts = 0;
  #hasOutput = false;

  constructor(place: { readonly threadId: string; readonly turnId: string }, tell: (notification: ProviderNotification) => void) {
    this.#place = place;
    this.#tell = tell;
  }

  get hasOutput(): boolean {
    return this.#hasOutput;
  }
  get openTools(): number {
    return this.#tools.size;
  }

  say(words: string): void {
    if (words === '') return;
    this.endThought();
    this.#answer ??= { id: `${this.#place.turnId}:assistant${this.#answers === 0 ? '' : `:${this.#answers}`}`, text: '' };
    this.#hasOutput = true;
    this.#append(this.#answer, words);
  }

  think(words: string): void {
    if (words === '') return;
    this.endAnswer('commentary');
    if (!this.#thought) {
      const id = `${this.#place.turnId}:reasoning${this.#thoughts === 0 ? '' : `:${this.#thoughts}`}`;
      this.#thought = { id, text: '' };
      this.#item('item/started', { type: 'agentMessage', id, phase: 'commentary', text: '' });
    }
    this.#append(this.#thought, words);
  }

  /** How much the answer has so far. */
  get saidLength(): number {
    return this.#answer?.text.length ?? 0;
  }

  /** From this place on, the answer is this text: pieces of it may have been lost on the way. */
  correctFrom(place: number, text: string): void {
    const said = this.#answer?.text ?? '';
    const whole = said.slice(0, place) + text;
    if (whole.startsWith(said)) this.say(whole.slice(said.length));
    else if (this.#answer) this.#answer.text = whole;
  }

  endThought(): void {
    if (!this.#thought) return;
    const { id, text } = this.#thought;
    this.#thought = null;
    this.#thoughts += 1;
    this.#item('item/completed', { type: 'agentMessage', id, phase: 'commentary', text });
  }

  endAnswer(phase: 'commentary' | 'final_answer'): void {
    if (!this.#answer) return;
    const { id, text } = this.#answer;
    this.#answer = null;
    this.#answers += 1;
    this.#item('item/completed', { type: 'agentMessage', id, phase, text });
  }

  /** A step that begins, or has something new to show. */
  toolStarted(item: ThreadItem, filePaths?: readonly string[]): void {
    this.endThought();
    this.endAnswer('commentary');
    this.#hasOutput = true;
    this.#tools.set(item.id, item);
    this.#item('item/started', item, filePaths);
  }

  toolEnded(item: ThreadItem, filePaths?: readonly string[]): void {
    this.#tools.delete(item.id);
    this.#item('item/completed', item, filePaths);
  }

  /** The end of the turn. Steps that were cut off end with it. */
  finish(status: 'completed' | 'interrupted' | 'failed'): void {
    this.endThought();
    for (const item of [...this.#tools.values()]) this.toolEnded(status === 'completed' ? item : { ...item, status });
    this.endAnswer('final_answer');
  }

  #append(open: OpenText, delta: string): void {
    open.text += delta;
    this.#tell({ method: 'item/agentMessage/delta', params: { ...this.#place, itemId: open.id, delta } });
  }

  #item(method: 'item/started' | 'item/completed', item: ThreadItem, filePaths?: readonly string[]): void {
    this.#tell({ method, params: { ...this.#place, item, ...(filePaths && { filePaths }) } });
  }
}
