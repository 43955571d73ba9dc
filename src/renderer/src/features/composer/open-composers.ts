import { onCleanup } from 'solid-js';
import { type ChatTarget, chatKey } from '../conversation/model/chat-target.ts';
import { usesTouchLayout } from '../window/platform-context.tsx';
import { takesFocusBack } from './focus-return.ts';

/** A composer on the screen. */
export interface OpenComposer {
  readonly element: HTMLElement;
  readonly target: ChatTarget;
  readonly focus: () => void;
  /** At the cursor, or behind all words. */
  readonly insertText: (text: string, place?: 'cursor' | 'end') => void;
}

/** Which composers are on the screen, for all that comes into them from elsewhere. */
export class OpenComposers {
  readonly #open = new Set<OpenComposer>();
  /** The chat whose composer takes the focus as soon as it is there. */
  #awaited: string | null = null;
  /** The one in which the person wrote last. */
  #last: OpenComposer | null = null;

  /** Until the calling scope ends. */
  add(composer: OpenComposer): void {
    this.#open.add(composer);
    composer.element.addEventListener('focusin', () => {
      this.#last = composer;
    });
    onCleanup(() => {
      this.#open.delete(composer);
      if (this.#last === composer) this.#last = null;
    });
    if (this.#awaited !== chatKey(composer.target)) return;
    this.#awaited = null;
    composer.focus();
  }

  of(target: ChatTarget): OpenComposer | undefined {
    const key = chatKey(target);
    return [...this.#open].findLast((composer) => chatKey(composer.target) === key);
  }

  focus(target: ChatTarget): void {
    const composer = this.of(target);
    if (composer) composer.focus();
    else this.#awaited = chatKey(target);
  }

  /** The window became active: writing goes on where it was, or in the only place there is. */
  returnFocus(): void {
    const composer = this.#last ?? (this.#open.size === 1 ? [...this.#open][0] : undefined);
    if (composer) this.offerFocus(composer);
  }

  /** Leaves it to whatever has it for a reason. A finger would only get a keyboard over half of the chat. */
  offerFocus(composer: OpenComposer): void {
    const field = composer.element.querySelector<HTMLElement>('[role="textbox"]');
    if (field && !usesTouchLayout() && takesFocusBack(field)) composer.focus();
  }

  /** The one that shares the smallest part of the page with a place: the composer of the pane on which a file was dropped. */
  near(place: Element | null): OpenComposer | undefined {
    const open = [...this.#open];
    for (let part = place; part; part = part.parentElement) {
      const near = open.find(({ element }) => part.contains(element));
      if (near) return near;
    }
    return open[0];
  }
}
