/*
 * Turns pointer drags, arrow keys and double clicks on a separator into a new ratio for a split.
 * Pixels are the working unit: each gesture yields a wanted position, which is kept within the
 * limits of both sides, divided by the length and handed to onRatio. The component stores no
 * position of its own, so the separator moves only when the owner passes back a changed place.
 */
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, onCleanup } from 'solid-js';
import type { PlacedDivider } from './pane-fit.ts';

interface SplitDividerProps {
  /** Read anew at every move. */
  readonly place: PlacedDivider;
  readonly onRatio: (ratio: number) => void;
}

/**
 * Pixels for one press of an arrow key, without and with Shift.
 */
const STEP = { small: 16, large: 64 };

/** The desk between the two sides of a split: drag it, or move it with the arrow keys. Enter and a double click make both sides equal. */
export const SplitDivider = (props: SplitDividerProps) => {
  const { t } = useText();
  const [isDragging, setDragging] = createSignal(false);
  // Set while a drag runs, so that removing the divider in the middle of one still takes the class
  // off the document.
  let endDrag: (() => void) | undefined;
  onCleanup(() => endDrag?.());

  const isRow = () => props.place.dir === 'row';
  // With before 200, after 200 and length 1000 the range is 200 to 800. With length 300 the upper
  // limit would fall to 100, below the lower one, so it is raised to 200: the first side keeps its
  // minimum and the divider cannot move.
  const limits = () => {
    const { before, after, length } = props.place;
    return { least: Math.min(before, length), most: Math.max(length - after, Math.min(before, length)) };
  };
  /** Where it stands, which its ratio alone does not tell in a small window. */
  const first = () => {
    const { least, most } = limits();
    return Math.min(Math.max(props.place.length * props.place.ratio, least), most);
  };
  // Targets may lie out of range, since they are limited here. A length of zero reports nothing,
  // because the division would give no usable ratio.
  const moveTo = (pixels: number): void => {
    const { least, most } = limits();
    if (props.place.length > 0) props.onRatio(Math.min(Math.max(pixels, least), most) / props.place.length);
  };

  // Only the main button drags. Each move is measured from the press and not from the previous
  // move, so a pointer that overshoots a limit has to come back before the divider follows again.
  const startDrag = (press: PointerEvent & { readonly currentTarget: HTMLElement }): void => {
    if (press.button !== 0) return;
    const handle = press.currentTarget;
    const start = first();
    const positionIn = (event: PointerEvent): number => (isRow() ? event.clientX : event.clientY);
    const controller = new AbortController();
    const { signal } = controller;
    // Aborting removes both listeners at once. It runs when the capture is lost, which also
    // follows a release or a cancelled pointer, and a second call does no harm.
    endDrag = () => {
      controller.abort();
      document.documentElement.classList.remove('panel-dragging');
      setDragging(false);
    };
    const follow = (event: PointerEvent): void => moveTo(start + positionIn(event) - positionIn(press));
    handle.setPointerCapture(press.pointerId);
    handle.addEventListener('pointermove', follow, { signal });
    handle.addEventListener('lostpointercapture', () => endDrag?.(), { signal });
    // Frames under the pointer would swallow its moves.
    document.documentElement.classList.add('panel-dragging');
    setDragging(true);
  };

  const keyTarget = ({ key, shiftKey }: KeyboardEvent): number | null => {
    const step = shiftKey ? STEP.large : STEP.small;
    const [back, forward] = isRow() ? ['ArrowLeft', 'ArrowRight'] : ['ArrowUp', 'ArrowDown'];
    const targets: Readonly<Record<string, number>> = {
      [back!]: first() - step,
      [forward!]: first() + step,
      Home: limits().least,
      End: limits().most,
      Enter: props.place.length / 2,
    };
    // A target of 0 is a valid position, so only a key without an entry becomes null.
    return targets[key] ?? null;
  };

  return (
    <hr
      class="split-divider"
      tabIndex={0}
      data-split-id={props.place.id}
      data-dir={props.place.dir}
      data-dragging={isDragging() ? '' : undefined}
      aria-label={t('conversation.split.resize')}
      aria-orientation={isRow() ? 'vertical' : 'horizontal'}
      aria-valuenow={Math.round(first())}
      aria-valuemin={Math.round(limits().least)}
      aria-valuemax={Math.round(limits().most)}
      style={{
        left: `${props.place.x}px`,
        top: `${props.place.y}px`,
        width: `${props.place.width}px`,
        height: `${props.place.height}px`,
      }}
      onPointerDown={startDrag}
      onDblClick={() => moveTo(props.place.length / 2)}
      onKeyDown={(event) => {
        // Keys with Ctrl, Alt or Meta, and those without a target, keep their usual effect; Tab
        // still moves the focus on.
        const target = event.ctrlKey || event.altKey || event.metaKey ? null : keyTarget(event);
        if (target === null) return;
        event.preventDefault();
        moveTo(target);
      }}
    />
  );
};
