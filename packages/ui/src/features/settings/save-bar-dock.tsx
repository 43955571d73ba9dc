import { type Accessor, createEffect, createSignal, type JSX, on, onCleanup, Show } from 'solid-js';
import { prefersReducedMotion } from '../../motion.ts';
import './save-bar-dock.css';

export const SAVE_BAR_CLOSE_FALLBACK = 250;

/** A time as a stylesheet writes it, in milliseconds. What is no time, or none at all, reads as the fallback. */
export const durationToMilliseconds = (value: string, fallback: number): number => {
  const text = value.trim();
  if (text.endsWith('ms')) return Number.parseFloat(text) || fallback;
  return text.endsWith('s') ? (Number.parseFloat(text) || fallback / 1000) * 1000 : fallback;
};

export const saveBarCloseDuration = (dock: Element | undefined): number =>
  !dock || prefersReducedMotion()
    ? 0
    : durationToMilliseconds(getComputedStyle(dock).getPropertyValue('--acc-collapse'), SAVE_BAR_CLOSE_FALLBACK);

interface SaveBarDockProps<Value> {
  /** What waits to be saved. Null: nothing does. */
  readonly value: Value | null;
  /** Drawn once while the bar is there, so that nobody loses the focus in it. */
  readonly children: (value: Accessor<Value>) => JSX.Element;
}

/**
 * Holds the bar of a screen with unsaved changes, which grows out of the lower edge and shrinks back into it. The bar's buttons
 * stand in an element with the class "settings-modal-save-actions", the one that saves last.
 */
export const SaveBarDock = <Value,>(props: SaveBarDockProps<Value>) => {
  /** It stays while the bar closes. */
  const [held, setHeld] = createSignal<{ readonly value: Value } | null>(null);
  const [isOpen, setOpen] = createSignal(false);
  let dock: HTMLDivElement | undefined;
  let closing: number | undefined;
  let opening: number | undefined;
  const stop = (): void => {
    clearTimeout(closing);
    if (opening !== undefined) cancelAnimationFrame(opening);
  };
  onCleanup(stop);

  createEffect(
    on(
      () => props.value,
      (value) => {
        stop();
        if (value === null) {
          setOpen(false);
          closing = window.setTimeout(() => setHeld(null), saveBarCloseDuration(dock));
          return;
        }
        setHeld({ value });
        opening = requestAnimationFrame(() => {
          // The closed bar is laid out first: the transition starts from there.
          void dock?.offsetHeight;
          setOpen(true);
        });
      },
    ),
  );

  return (
    <Show when={held()}>
      {(shown) => (
        <div
          ref={(element) => {
            dock = element;
          }}
          class="settings-modal-save-dock t-acc"
          data-open={isOpen()}
          inert={!isOpen()}
        >
          <div class="t-acc-panel">
            <div class="t-acc-panel-inner">{props.children(() => shown().value)}</div>
          </div>
        </div>
      )}
    </Show>
  );
};
