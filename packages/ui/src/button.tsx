import { type ComponentProps, type JSX, Show, splitProps, type ValidComponent } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import './button.css';
import { cx } from './cx.ts';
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

/** What an element that is no button needs to be one. */
const roleAttributes = (props: ButtonProps): JSX.HTMLAttributes<HTMLElement> => ({
  ...(props.href === undefined && { role: 'button', tabIndex: props.disabled ? undefined : 0 }),
  ...(props.disabled && { 'aria-disabled': true }),
});

export const Button = (props: ButtonProps) => {
  const [own, rest] = splitProps(props, [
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
  ]);
  const variant = () => own.variant ?? 'default';
  const tag = typeof own.as === 'string' ? own.as : 'button';
  const isNative = tag === 'button';

  /** Ahead of every other listener, so that neither the page nor a menu hears of it. */
  const ignoreWhileLoading = (event: Event): void => {
    if (!own.loading || (event instanceof KeyboardEvent && !activationKeys.includes(event.key))) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  const attach = (element: HTMLElement): void => {
    element.addEventListener('click', ignoreWhileLoading, true);
    element.addEventListener('keydown', ignoreWhileLoading, true);
    own.ref?.(element);
  };
  const hasOwnCue = () => soundCueAttributes.some((cue) => (rest as Partial<Record<string, unknown>>)[cue] !== undefined);

  return (
    <Dynamic
      component={tag}
      ref={attach}
      type={isNative ? 'button' : undefined}
      class={cx(buttonVariants(own), own.fullWidth && 'tevu-button-full', own.class)}
      data-slot="button"
      data-variant={variant()}
      data-size={own.size ?? 'default'}
      data-sound-tap={own.loading || hasOwnCue() ? undefined : ''}
      data-sound-emphasis={loudVariants.includes(variant()) ? undefined : 'subtle'}
      disabled={isNative ? own.disabled : undefined}
      data-disabled={own.disabled || own.loading ? '' : undefined}
      {...(isNative ? undefined : roleAttributes(props))}
      {...rest}
      {...(own.loading ? { 'aria-disabled': true, 'aria-busy': true } : undefined)}
    >
      <Show when={own.loading} fallback={own.children}>
        <Spinner size="sm" />
        {own.loadingLabel ?? <span class="tevu-button-held">{own.children}</span>}
      </Show>
    </Dynamic>
  );
};
