import { createEffect, createMemo, createSignal, For, type JSX, on, onCleanup, onMount, Show } from 'solid-js';
import { Button } from './button.tsx';
import { cx } from './cx.ts';
import type { ShownFailureReport } from './failure-report.ts';
import { CircleCheckIcon, CircleXIcon, InfoIcon, TriangleExclamationPointIcon, XIcon } from './icon.tsx';
import { IconButton } from './icon-button.tsx';
import { createLeaveMotion } from './leave-motion.ts';
import { motionDuration, motionEasing, prefersReducedMotion } from './motion.ts';
import './overlay.css';
import { Spinner } from './spinner.tsx';
import { useText } from './text.tsx';
import {
  removeToast,
  type ShownToast,
  shownToasts,
  TOAST_DURATION,
  type ToastKind,
  type ToastPosition,
  toast,
} from './toast.tsx';
import './toaster.css';

/** More than these wait, and their time with them. The newest always shows. */
const mostAtOnce = 4;

const icons: Record<ToastKind, () => JSX.Element> = {
  default: () => undefined,
  success: () => <CircleCheckIcon />,
  info: () => <InfoIcon />,
  warning: () => <TriangleExclamationPointIcon />,
  error: () => <CircleXIcon />,
  loading: () => <Spinner />,
};

const positions: readonly ToastPosition[] = [
  'top-left',
  'top-center',
  'top-right',
  'bottom-left',
  'bottom-center',
  'bottom-right',
];

interface ToastViewProps {
  toast: ShownToast;
  paused: boolean;
  host: () => Element;
  onShown: (report: ShownFailureReport) => void;
}

const ToastView = (props: ToastViewProps) => {
  const text = useText();
  const { id, data } = props.toast;
  const leave = createLeaveMotion(props.host);

  let remaining = 0;
  createEffect(
    on(data, (next) => {
      remaining = next.duration ?? TOAST_DURATION;
      const severity = next.kind === 'error' || next.kind === 'warning' ? next.kind : undefined;
      if (next.report && severity) props.onShown({ ...next.report, severity, presentation: 'toast' });
    }),
  );
  createEffect(() => {
    data();
    if (props.paused || remaining === Number.POSITIVE_INFINITY) return;
    const started = performance.now();
    const timer = setTimeout(() => {
      removeToast(id);
      data().onAutoClose?.(id);
    }, remaining);
    onCleanup(() => {
      clearTimeout(timer);
      remaining -= performance.now() - started;
    });
  });

  const content = (part: 'message' | 'description') => {
    const drawn = data()[part];
    return typeof drawn === 'function' ? drawn() : drawn;
  };

  return (
    <li
      ref={leave}
      class={cx('tevu-toast', data().class)}
      data-kind={data().kind}
      data-unstyled={data().unstyled ? '' : undefined}
    >
      <Show when={!data().unstyled} fallback={content('message')}>
        <Show when={data().icon !== null && (data().icon ?? icons[data().kind]())}>
          {(icon) => <span class="tevu-toast-icon">{icon()}</span>}
        </Show>
        <div class="tevu-toast-text" role={data().kind === 'error' ? 'alert' : undefined}>
          <div class="tevu-toast-title">{content('message')}</div>
          <Show when={data().description}>
            <div class="tevu-toast-description">{content('description')}</div>
          </Show>
        </div>
        <Show when={data().closeButton ?? true}>
          <IconButton
            label={text.t('common.close')}
            size="icon-xs"
            class="tevu-toast-close"
            data-sound-close=""
            onClick={() => toast.dismiss(id)}
          >
            <XIcon />
          </IconButton>
        </Show>
        <Show when={data().action || data().cancel}>
          <div class="tevu-toast-actions">
            <For each={[data().cancel, data().action]}>
              {(button) => (
                <Show when={button}>
                  {(current) => (
                    <Button
                      size="xs"
                      variant={current() === data().cancel ? 'ghost' : 'secondary'}
                      onClick={(event) => {
                        current().onClick?.(event);
                        if (!event.defaultPrevented) removeToast(id);
                      }}
                    >
                      {current().label}
                    </Button>
                  )}
                </Show>
              )}
            </For>
          </div>
        </Show>
      </Show>
    </li>
  );
};

/** Lets the toasts that stay slide to their new places. */
const createSlides = (list: () => HTMLElement | undefined, items: () => unknown, fromBottom: () => boolean) => {
  const places = new WeakMap<Element, number>();
  createEffect(
    on(items, () => {
      const column = list();
      for (const item of column?.children ?? []) {
        if (!column || !(item instanceof HTMLElement)) continue;
        const place = item.offsetTop - (fromBottom() ? column.offsetHeight : 0);
        const distance = (places.get(item) ?? place) - place;
        places.set(item, place);
        if (distance === 0 || prefersReducedMotion()) continue;
        item.animate(
          { translate: [`0 ${distance}px`, '0 0'] },
          { duration: motionDuration('--tevu-duration-toast-enter', 240), easing: motionEasing('--tevu-ease-out') },
        );
      }
    }),
  );
};

export interface ToasterProps {
  position?: ToastPosition;
  /** Called once for each failure report as its toast shows. */
  onToastShown?: (report: ShownFailureReport) => void;
}

/**
 * Draws the toasts of the page; mounted once. They wait while the pointer or the focus is on them and while nobody can see
 * the page. Alt+T moves the focus to the newest, Escape gives it back.
 */
export const Toaster = (props: ToasterProps) => {
  const text = useText();
  const [hovered, setHovered] = createSignal(false);
  const [focused, setFocused] = createSignal(false);
  const [hidden, setHidden] = createSignal(document.hidden);
  const paused = () => hovered() || focused() || hidden();
  const visible = createMemo(() => shownToasts().slice(-mostAtOnce));
  let layer!: HTMLElement;
  let focusedBefore: Element | null = null;

  const giveFocusBack = () => {
    if (focusedBefore instanceof HTMLElement) focusedBefore.focus({ preventScroll: true });
  };
  createEffect(
    on(visible, (shown) => {
      if (shown.length === 0) setHovered(false);
      // A toast that had the focus took it along.
      if (focused() && !layer.contains(document.activeElement)) {
        setFocused(false);
        giveFocusBack();
      }
    }),
  );
  onMount(() => {
    const watch = () => setHidden(document.hidden);
    const enter = (event: KeyboardEvent) => {
      if (!event.altKey || event.code !== 'KeyT' || visible().length === 0) return;
      event.preventDefault();
      [...layer.querySelectorAll('li')].at(-1)?.querySelector<HTMLElement>('button, a[href], [tabindex="0"]')?.focus();
    };
    document.addEventListener('visibilitychange', watch);
    document.addEventListener('keydown', enter);
    onCleanup(() => {
      document.removeEventListener('visibilitychange', watch);
      document.removeEventListener('keydown', enter);
    });
  });

  return (
    // Open dialogs leave this layer visible and pressable.
    <section
      ref={layer}
      class="tevu-toaster"
      data-paused={paused() ? '' : undefined}
      data-kb-top-layer=""
      aria-label={text.t('notification.toasts')}
      aria-live="polite"
      onPointerEnter={() => setHovered(true)}
      onPointerLeave={() => setHovered(false)}
      onFocusIn={(event) => {
        if (!focused()) focusedBefore = event.relatedTarget as Element | null;
        setFocused(true);
      }}
      onFocusOut={(event) => event.relatedTarget && !layer.contains(event.relatedTarget as Element) && setFocused(false)}
      // On the element itself: dialogs below listen for Escape on the document.
      on:keydown={(event) => {
        if (event.key !== 'Escape') return;
        event.stopPropagation();
        giveFocusBack();
      }}
    >
      <For each={positions}>
        {(position) => {
          const own = createMemo(() =>
            visible().filter((shown) => (shown.data().position ?? props.position ?? 'bottom-right') === position),
          );
          const [list, setList] = createSignal<HTMLElement>();
          createSlides(list, own, () => position.startsWith('bottom'));
          return (
            <ol ref={setList} class="tevu-toast-column" data-position={position}>
              <For each={own()}>
                {(shown) => (
                  <ToastView
                    toast={shown}
                    paused={paused()}
                    host={() => layer}
                    onShown={(report) => props.onToastShown?.(report)}
                  />
                )}
              </For>
            </ol>
          );
        }}
      </For>
    </section>
  );
};
