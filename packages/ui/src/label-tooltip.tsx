import { Tooltip as KobalteTooltip } from '@kobalte/core/tooltip';
import {
  type ComponentProps,
  createContext,
  createRenderEffect,
  createSignal,
  type JSX,
  type ParentProps,
  Show,
  splitProps,
  useContext,
  type ValidComponent,
} from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { cx } from './cx.ts';
import { Tooltip } from './tooltip.tsx';

const sides = ['top', 'right', 'bottom', 'left'] as const;

const RegisterTrigger = createContext<(element: HTMLElement) => void>(() => {});

export interface LabelTooltipProps extends ParentProps {
  /** What the tooltip says. */
  content: JSX.Element;
  placement?: ComponentProps<typeof KobalteTooltip>['placement'];
  disabled?: boolean | undefined;
  class?: string | undefined;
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
 * Names the control inside it, which is a `LabelTooltipTrigger`. It opens on hover and on focus by keyboard; focus that
 * came from a press or from code opens nothing.
 *
 * A chat shows hundreds of small buttons, so the tooltip itself is made when the pointer or the focus first arrives.
 */
export const LabelTooltip = (props: LabelTooltipProps) => {
  const [first, setFirst] = createSignal<Event>();
  const [open, setOpen] = createSignal(false);
  const [side, setSide] = createSignal<string>('top');
  let trigger: HTMLElement | undefined;
  const register = (element: HTMLElement): void => {
    trigger = element;
    element.addEventListener('pointerenter', setFirst, { once: true });
    element.addEventListener('focus', setFirst, { once: true });
  };
  return (
    <>
      <RegisterTrigger.Provider value={register}>{props.children}</RegisterTrigger.Provider>
      <Show when={trigger && first()}>
        {(event) => (
          <Tooltip
            open={open()}
            onOpenChange={(wanted) => setOpen(wanted && trigger?.matches(':hover, :focus-visible') === true)}
            placement={props.placement ?? 'top'}
            onCurrentPlacementChange={(placement) =>
              setSide((current) => sides.find((name) => placement.startsWith(name)) ?? current)
            }
            disabled={props.disabled ?? false}
          >
            <KobalteTooltip.Trigger as={adopt(trigger!, event(), () => props.content)} />
            <Tooltip.Content class={props.class} data-placement={side()}>
              {props.content}
            </Tooltip.Content>
          </Tooltip>
        )}
      </Show>
    </>
  );
};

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
