import { type ComponentProps, Show, splitProps, type ValidComponent } from 'solid-js';
import './button.css';
import { cx } from './cx.ts';
import { drawElement } from './draw-element.ts';
import { soundCueAttributes } from './sound-cue.ts';
import { Spinner } from './spinner.tsx';

export type ButtonVariant = 'default' | 'outline' | 'secondary' | 'ghost' | 'destructive' | 'destructive-ghost' | 'link';

/** 24, 28, 32 and 36 px high; the icon sizes are squares. */
export type ButtonSize = 'xs' | 'sm' | 'default' | 'lg' | 'icon-xs' | 'icon-sm' | 'icon' | 'icon-lg';

export interface ButtonProps
  extends Omit<ComponentProps<'button'>, 'ref'>,
    Pick<ComponentProps<'a'>, 'href' | 'target' | 'rel' | 'download'> {
  variant?: ButtonVariant | undefined;
  size?: ButtonSize | undefined;
  /** Keeps focus and size, shows a spinner in place of the content and ignores every activation. */
  loading?: boolean | undefined;
  /** Stands beside the spinner while loading. */
  loadingLabel?: string | undefined;
  fullWidth?: boolean | undefined;
  /** The element to draw in place of a button, such as "a". A component is left aside: it draws itself through this one. */
  as?: ValidComponent | undefined;
  ref?: ((element: HTMLElement) => void) | undefined;
}

/** The classes of a button, for a link or another element that looks like one. */
export const buttonVariants = (look: { variant?: ButtonVariant | undefined; size?: ButtonSize | undefined } = {}): string =>
  `tevu-button tevu-button-variant-${look.variant ?? 'default'} tevu-button-size-${look.size ?? 'default'}`;

const loudVariants: readonly ButtonVariant[] = ['default', 'destructive'];

const activationKeys = ['Enter', ' '];

const ownKeys = [
  'variant',
  'size',
  'loading',
  'loadingLabel',
  'fullWidth',
  'disabled',
  'as',
  'ref',
  'class',
  'children',
] as const;

export const Button = (props: ButtonProps) => {
  const [own, rest] = splitProps(props, ownKeys);
  const tag = typeof own.as === 'string' ? own.as : 'button';
  const isButton = tag === 'button';
  const needsRole = () => !isButton && rest.href === undefined;
  const hasOwnCue = () => soundCueAttributes.some((cue) => (rest as Partial<Record<string, unknown>>)[cue] !== undefined);

  /** Ahead of every other listener, so that neither the page nor a menu hears of it. */
  const ignoreWhileLoading = (event: Event): void => {
    if (!own.loading || (event instanceof KeyboardEvent && !activationKeys.includes(event.key))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };

  const look = {
    ref(element: HTMLElement) {
      for (const type of ['pointerdown', 'click', 'keydown']) element.addEventListener(type, ignoreWhileLoading, true);
      own.ref?.(element);
    },
    type: isButton ? 'button' : undefined,
    'data-slot': 'button',
    get class() {
      return cx(buttonVariants(own), own.fullWidth && 'tevu-button-full', own.class);
    },
    get 'data-variant'() {
      return own.variant ?? 'default';
    },
    get 'data-size'() {
      return own.size ?? 'default';
    },
    get 'data-sound-tap'() {
      return own.loading || hasOwnCue() ? undefined : '';
    },
    get 'data-sound-emphasis'() {
      return loudVariants.includes(own.variant ?? 'default') ? undefined : 'subtle';
    },
    get disabled() {
      return isButton ? own.disabled : undefined;
    },
    get 'data-disabled'() {
      return own.disabled || own.loading ? '' : undefined;
    },
    get 'aria-disabled'() {
      return own.loading || (own.disabled && !isButton) ? 'true' : undefined;
    },
    get 'aria-busy'() {
      return own.loading ? 'true' : undefined;
    },
    get role() {
      return needsRole() ? 'button' : undefined;
    },
    get tabIndex() {
      return needsRole() && !own.disabled ? 0 : undefined;
    },
  };
  return drawElement(tag, look, rest, () => (
    <Show when={own.loading} fallback={own.children}>
      <Spinner size="sm" />
      {own.loadingLabel ?? <span class="tevu-button-held">{own.children}</span>}
    </Show>
  ));
};
