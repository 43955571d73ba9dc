import { createEffect, createSignal, onCleanup } from 'solid-js';
import { cx } from './cx.ts';
import './panel-resizer.css';

/** A narrow form that the panel snaps into. The two thresholds lie apart, so that it does not flicker between them. */
export interface PanelSnap {
  readonly compactValue: number;
  readonly compact: boolean;
  /** A width below it turns the panel compact. */
  readonly collapseThreshold: number;
  /** A compact panel stays so below it. */
  readonly expandThreshold: number;
  readonly onCompactChange: (compact: boolean) => void;
}

export interface PanelResizerProps {
  class?: string;
  label: string;
  /** The id of the panel. */
  controls: string;
  /** The side of the handle on which the panel lies. */
  direction: 'left' | 'right';
  /** The panel's width in pixels, as all others here. */
  value: number;
  defaultValue: number;
  min: number;
  max: number | (() => number);
  /** What an arrow key adds, alone and with Shift. */
  step?: number;
  largeStep?: number;
  /** Every width on the way. */
  onResize: (width: number) => void;
  /** The width that a drag or a key settles on, to be kept. */
  onResizeEnd: (width: number) => void;
  /** What a double click does. The default width comes back without it. */
  onReset?: () => void;
  onDraggingChange?: (dragging: boolean) => void;
  /** The area around the panel changed its size, and with it perhaps the largest width. */
  onParentResize?: () => void;
  snap?: PanelSnap;
}

/** The handle between a panel and what stands beside it, for the pointer and the keyboard. */
export const PanelResizer = (props: PanelResizerProps) => {
  const [dragging, setDragging] = createSignal(false);
  let handle!: HTMLHRElement;
  let endDrag: (() => void) | undefined;

  const max = () => (typeof props.max === 'function' ? props.max() : props.max);
  const clamp = (width: number) => Math.min(Math.max(width, props.min), max());
  const shownWidth = () => (props.snap?.compact ? props.snap.compactValue : props.value);
  /** How the panel grows when the handle moves right. */
  const sign = () => (props.direction === 'left' ? 1 : -1);

  /** Applies the snap rule and answers the width that comes of it. */
  const settle = (wanted: number): number => {
    const { snap } = props;
    if (!snap) return clamp(wanted);
    const compact = wanted < (snap.compact ? snap.expandThreshold : snap.collapseThreshold);
    if (compact !== snap.compact) snap.onCompactChange(compact);
    return compact ? snap.compactValue : clamp(wanted);
  };

  const startDrag = (press: PointerEvent) => {
    if (press.button !== 0) return;
    press.preventDefault();
    endDrag?.();
    const startWidth = shownWidth();
    let width = startWidth;
    const move = (event: PointerEvent) => {
      if (event.pointerId !== press.pointerId) return;
      width = startWidth + (event.clientX - press.clientX) * sign();
      props.onResize(settle(width));
    };
    const release = (event: PointerEvent) => {
      if (event.pointerId !== press.pointerId) return;
      if (event.type === 'pointerup') move(event);
      endDrag?.();
    };
    const cancel = () => endDrag?.();
    endDrag = () => {
      endDrag = undefined;
      removeEventListener('pointermove', move);
      removeEventListener('pointerup', release);
      removeEventListener('pointercancel', release);
      removeEventListener('blur', cancel);
      document.documentElement.classList.remove('panel-resizing', 'panel-dragging');
      if (handle.hasPointerCapture(press.pointerId)) handle.releasePointerCapture(press.pointerId);
      setDragging(false);
      if (width !== startWidth) props.onResizeEnd(settle(width));
      props.onDraggingChange?.(false);
    };
    addEventListener('pointermove', move);
    addEventListener('pointerup', release);
    addEventListener('pointercancel', release);
    addEventListener('blur', cancel);
    document.documentElement.classList.add('panel-resizing', 'panel-dragging');
    handle.setPointerCapture(press.pointerId);
    handle.focus({ preventScroll: true });
    setDragging(true);
    props.onDraggingChange?.(true);
  };

  const commit = (width: number) => {
    const settled = settle(width);
    props.onResize(settled);
    props.onResizeEnd(settled);
  };

  /** Keys answer at once: the panel skips the transition that it may have. */
  const withoutTransition = (change: () => void) => {
    const panel = document.getElementById(props.controls);
    if (!panel) return change();
    panel.style.transition = 'none';
    change();
    requestAnimationFrame(() => requestAnimationFrame(() => panel.style.removeProperty('transition')));
  };

  const actionFor = (event: KeyboardEvent): (() => void) | undefined => {
    const { snap, min } = props;
    const collapse = snap && (() => snap.compact || snap.onCompactChange(true));
    const expand = () => {
      if (snap?.compact) snap.onCompactChange(false);
      props.onResize(min);
      props.onResizeEnd(min);
    };
    const step = (event.shiftKey ? (props.largeStep ?? 64) : (props.step ?? 16)) * sign();
    switch (event.key) {
      case 'Home':
        return collapse ?? (() => commit(min));
      case 'End':
        return () => commit(max());
      case 'ArrowRight':
        return snap?.compact ? expand : () => commit(clamp(shownWidth() + step));
      case 'ArrowLeft':
        return collapse && shownWidth() <= min ? collapse : () => commit(clamp(shownWidth() - step));
      default:
        return undefined;
    }
  };

  createEffect(() => {
    const { onParentResize } = props;
    const area = handle.parentElement;
    if (!onParentResize || !area) return;
    const observer = new ResizeObserver(() => onParentResize());
    observer.observe(area);
    onCleanup(() => observer.disconnect());
  });
  onCleanup(() => endDrag?.());

  return (
    <hr
      ref={handle}
      class={cx('tevu-panel-resizer', props.class)}
      tabIndex={0}
      aria-orientation="vertical"
      aria-label={props.label}
      aria-controls={props.controls}
      aria-valuenow={Math.round(shownWidth())}
      aria-valuemin={props.snap?.compactValue ?? props.min}
      aria-valuemax={Math.round(max())}
      data-dragging={dragging() ? '' : undefined}
      onPointerDown={startDrag}
      onDblClick={() => (props.onReset ? props.onReset() : commit(props.defaultValue))}
      onKeyDown={(event) => {
        const action = actionFor(event);
        if (!action) return;
        event.preventDefault();
        event.stopPropagation();
        withoutTransition(action);
      }}
    />
  );
};
