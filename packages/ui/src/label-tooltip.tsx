import { Tooltip as KobalteTooltip } from '@kobalte/core/tooltip';
import {
  type ComponentProps,
  children,
  createContext,
  createRenderEffect,
  createSignal,
  getOwner,
  type JSX,
  type ParentProps,
  runWithOwner,
  splitProps,
  useContext,
  type ValidComponent,
} from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { cx } from './cx.ts';
import { Tooltip } from './tooltip.tsx';

const sides = ['top', 'right', 'bottom', 'left'] as const;

interface LabelTooltipOptions {
  /** What the tooltip says. */
  readonly content: JSX.Element;
  readonly placement?: ComponentProps<typeof KobalteTooltip>['placement'];
  readonly disabled?: boolean | undefined;
  readonly class?: string | undefined;
}

interface TriggerHandlers {
  readonly 'aria-describedby'?: string | undefined;
  readonly ref: (element: HTMLElement) => void;
  readonly onPointerEnter: (event: Event) => void;
  readonly onPointerLeave: (event: Event) => void;
  readonly onPointerDown: (event: Event) => void;
  readonly onClick: (event: Event) => void;
  readonly onFocus: (event: Event) => void;
  readonly onBlur: (event: Event) => void;
}

/**
 * Gives an element that is already drawn what Kobalte gives a tooltip's trigger, and passes on the event that came first.
 * A tooltip that only repeats the name of its control describes nothing.
 */
const adopt = (element: HTMLElement, first: Event, content: () => JSX.Element) => (trigger: TriggerHandlers) => {
  const ownDescription = element.getAttribute('aria-describedby');
  trigger.ref(element);
  element.addEventListener('pointerenter', trigger.onPointerEnter);
  element.addEventListener('pointerleave', trigger.onPointerLeave);
  element.addEventListener('pointerdown', trigger.onPointerDown);
  element.addEventListener('click', trigger.onClick);
  element.addEventListener('focus', trigger.onFocus);
  element.addEventListener('blur', trigger.onBlur);
  createRenderEffect(() => {
    const description = cx(ownDescription, content() !== element.ariaLabel && trigger['aria-describedby']);
    if (description) element.setAttribute('aria-describedby', description);
    else element.removeAttribute('aria-describedby');
  });
  if (first.type === 'focus') trigger.onFocus(first);
  else trigger.onPointerEnter(first);
  return null;
};

/**
 * Names an element in a tooltip, on hover and on focus by keyboard; focus that came from a press or from code opens nothing.
 *
 * A chat shows hundreds of small buttons, so the tooltip itself is made when the pointer or the focus first arrives.
 */
export const addLabelTooltip = (element: HTMLElement, options: LabelTooltipOptions): void => {
  const owner = getOwner();
  const [open, setOpen] = createSignal(false);
  const [side, setSide] = createSignal<string>('top');
  /** Whoever presses the control knows it. The tooltip could still be on its way. */
  let isPressed = false;
  const view = (first: Event) => (
    <Tooltip
      open={open()}
      // What the control has opened says more than its name.
      onOpenChange={(wanted) =>
        setOpen(wanted && !isPressed && element.matches(':is(:hover, :focus-visible):not([aria-expanded="true"])'))
      }
      placement={options.placement ?? 'top'}
      onCurrentPlacementChange={(placement) => setSide((current) => sides.find((name) => placement.startsWith(name)) ?? current)}
      disabled={options.disabled ?? false}
    >
      <KobalteTooltip.Trigger as={adopt(element, first, () => options.content)} />
      <Tooltip.Content class={options.class} data-placement={side()}>
        {options.content}
      </Tooltip.Content>
    </Tooltip>
  );
  const start = (first: Event): void => {
    element.removeEventListener('pointerenter', start);
    element.removeEventListener('focus', start);
    element.addEventListener('pointerdown', () => {
      isPressed = true;
    });
    element.addEventListener('pointerleave', () => {
      isPressed = false;
    });
    runWithOwner(owner, () => children(() => view(first)));
  };
  element.addEventListener('pointerenter', start);
  element.addEventListener('focus', start);
};

const RegisterTrigger = createContext<(element: HTMLElement) => void>(() => {});

export interface LabelTooltipProps extends ParentProps<LabelTooltipOptions> {}

/** Names the control inside it, which is a `LabelTooltipTrigger`. */
export const LabelTooltip = (props: LabelTooltipProps) => (
  <RegisterTrigger.Provider value={(element) => addLabelTooltip(element, props)}>{props.children}</RegisterTrigger.Provider>
);

interface LabelTooltipTriggerProps {
  as: ValidComponent;
  ref?: ((element: HTMLElement) => void) | undefined;
}

/** The control that the tooltip names: `as` any component that draws one element, with that component's properties. */
export const LabelTooltipTrigger: <Control extends ValidComponent>(
  props: ComponentProps<Control> & { as: Control },
) => JSX.Element = (props: LabelTooltipTriggerProps) => {
  const register = useContext(RegisterTrigger);
  const [own, rest] = splitProps(props, ['as', 'ref']);
  const attach = (element: HTMLElement): void => {
    register(element);
    own.ref?.(element);
  };
  return <Dynamic component={own.as} {...rest} ref={attach} />;
};
