import { createEffect, createSignal, type JSX, on, onCleanup, onMount, Show } from 'solid-js';
import { cx } from './cx.ts';
import './dynamic-island.css';
import { createExitPresence } from './exit-presence.ts';
import { motionDuration, prefersReducedMotion, springEasing, springToken } from './motion.ts';

export type IslandState = 'compact' | 'expanded';
export type IslandStateReason = 'hover' | 'hover-exit' | 'pointer' | 'keyboard' | 'escape';

export interface IslandSize {
  readonly width: number;
  readonly height: number;
}

export interface DynamicIslandProps {
  state: IslandState;
  /** The island asks; what happens is the caller's to say. */
  onStateChange: (state: IslandState, reason: IslandStateReason) => void;
  /** "notch" hugs the camera at the top of a display, "island" floats on any other. */
  displayMode: 'notch' | 'island';
  notchSize?: IslandSize | undefined;
  /** The size of the bar in pixels. Without a width it is the notch with room for content on both sides. */
  compactWidth?: number | undefined;
  compactHeight?: number | undefined;
  /** 1 is the standard size. */
  compactScale?: number | undefined;
  /** "expand" opens the island when the pointer rests on it. */
  hoverBehavior?: 'none' | 'expand' | undefined;
  /** Whether a press on the bar opens it. On unless it is false. */
  pointerToggle?: boolean | undefined;
  /** The content at the start stays visible when the island opens. */
  sharedLeading?: boolean | undefined;
  /** What the bar is called for screen readers. */
  label: string;
  class?: string | undefined;
  compactLeading?: JSX.Element;
  compactTrailing?: JSX.Element;
  expandedContent?: JSX.Element;
}

/** Room for content on both sides of a notch. */
const earsWidth = 76;
/** How long the pointer rests before the island opens, and how long it may leave before it closes. */
const expandDelay = 240;
const exitDelay = 180;

export const dynamicIslandStyle = (
  props: Pick<DynamicIslandProps, 'displayMode' | 'notchSize' | 'compactWidth' | 'compactHeight'>,
): string | undefined => {
  const notch = props.notchSize;
  const width = props.compactWidth ?? (props.displayMode !== 'island' && notch ? notch.width + earsWidth : undefined);
  const sizes = { 'compact-width': width, 'notch-width': notch?.width, 'notch-height': props.compactHeight ?? notch?.height };
  const known = Object.entries(sizes).filter(([, size]) => size !== undefined);
  return known.length > 0 ? known.map(([name, size]) => `--dynamic-island-${name}: ${size}px`).join('; ') : undefined;
};

/** The hover of the island. The pointer that happens to lie where it appears opens nothing: it has to leave first. */
const createIslandHover = (props: DynamicIslandProps) => {
  const [hovered, setHovered] = createSignal(false);
  let armed = false;
  let inside = false;
  let openedByHover = false;
  let timer: number | undefined;
  const after = (delay: number, action: () => void) => {
    clearTimeout(timer);
    timer = window.setTimeout(action, delay);
  };
  onCleanup(() => clearTimeout(timer));
  createEffect(
    on(
      () => props.state,
      (state) => {
        // Whoever closed it has said enough.
        if (state === 'compact') openedByHover = false;
      },
    ),
  );
  return {
    hovered,
    enter: () => {
      if (!armed || inside) return;
      inside = true;
      setHovered(true);
      clearTimeout(timer);
      if (props.hoverBehavior !== 'expand' || props.state === 'expanded') return;
      after(expandDelay, () => {
        if (!inside || props.state === 'expanded') return;
        openedByHover = true;
        props.onStateChange('expanded', 'hover');
      });
    },
    leave: () => {
      armed = true;
      if (!inside) return;
      inside = false;
      after(exitDelay, () => {
        setHovered(false);
        if (!openedByHover || props.state !== 'expanded') return;
        openedByHover = false;
        props.onStateChange('compact', 'hover-exit');
      });
    },
  };
};

/**
 * The island at the top of a display: a bar with content at both ends that grows under the pointer and opens into a panel.
 * Its outline follows the size of what is in it, on a spring.
 */
export const DynamicIsland = (props: DynamicIslandProps) => {
  const hover = createIslandHover(props);
  const expanded = () => props.state === 'expanded';
  const panel = createExitPresence(() => expanded() || undefined, motionDuration('--tevu-duration-island-content-exit', 220));
  const [size, setSize] = createSignal<IslandSize>();
  const [moved, setMoved] = createSignal(false);
  let target!: HTMLDivElement;
  let shell!: HTMLDivElement;

  const spring = () => springToken(expanded() ? 'island-open' : hover.hovered() ? 'island-hover' : 'island-close');
  const timing = () => ({
    '--dynamic-island-spring': springEasing(spring()),
    '--dynamic-island-spring-duration': prefersReducedMotion() || !moved() ? '0ms' : `${spring().response * 1000}ms`,
  });

  onMount(() => {
    const follow = () => {
      setSize({ width: target.offsetWidth, height: target.offsetHeight });
      requestAnimationFrame(() => setMoved(true));
    };
    follow();
    const observer = new ResizeObserver(follow);
    observer.observe(target);
    onCleanup(() => observer.disconnect());
  });

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the bar inside is the control; this only feels the pointer around it.
    <div
      class={cx('dynamic-island', props.displayMode === 'island' && 'dynamic-island-external', props.class)}
      data-tevu-surface="dark"
      data-layout-state={props.state}
      data-state={props.state}
      data-hovered={hover.hovered() ? 'true' : undefined}
      data-pointer-toggle={props.pointerToggle === false ? 'false' : undefined}
      data-shared-leading={props.sharedLeading ? 'true' : undefined}
      style={dynamicIslandStyle(props)}
      onPointerEnter={hover.enter}
      onPointerLeave={hover.leave}
      onKeyDown={(event) => {
        if (event.key === 'Escape' && expanded()) props.onStateChange('compact', 'escape');
      }}
    >
      <div
        ref={shell}
        class="dynamic-island-shell"
        style={{
          ...timing(),
          width: size() && `${size()?.width}px`,
          height: size() && `${size()?.height}px`,
          '--dynamic-island-scale': props.compactScale ?? 1,
        }}
        onTransitionRun={(event) => event.target === shell && shell.setAttribute('data-resizing', '')}
        onTransitionEnd={(event) => event.target === shell && shell.removeAttribute('data-resizing')}
      >
        <span class="dynamic-island-shoulder" data-side="leading" />
        <span class="dynamic-island-body" />
        <span class="dynamic-island-shoulder" data-side="trailing" />
        <div ref={target} class="dynamic-island-size-target">
          <button
            type="button"
            class="dynamic-island-compact"
            aria-expanded={expanded()}
            onClick={(event) => {
              const reason = event.detail === 0 ? 'keyboard' : 'pointer';
              if (reason === 'keyboard' || props.pointerToggle !== false) {
                props.onStateChange(expanded() ? 'compact' : 'expanded', reason);
              }
            }}
          >
            <span class="tevu-visually-hidden">{props.label}</span>
            <span class="dynamic-island-content" data-side="leading">
              {props.compactLeading}
            </span>
            <span class="dynamic-island-content" data-side="trailing">
              {props.compactTrailing}
            </span>
          </button>
          <Show when={panel.value()}>
            <div class="dynamic-island-panel" data-phase={panel.leaving() ? 'leaving' : undefined} inert={panel.leaving()}>
              {props.expandedContent}
            </div>
          </Show>
        </div>
      </div>
    </div>
  );
};
