import type { DropdownMenu as KobalteDropdownMenu } from '@kobalte/core/dropdown-menu';
import { useMenuContext } from '@kobalte/core/menu';
import {
  type Accessor,
  type ComponentProps,
  createComputed,
  createContext,
  createEffect,
  createMemo,
  createSignal,
  createUniqueId,
  type JSX,
  onCleanup,
  type Setter,
  splitProps,
  useContext,
  type ValidComponent,
} from 'solid-js';
import { Dynamic } from 'solid-js/web';

/** Which row has the focus as the menu opens; true leaves it on the menu itself. */
type FirstFocus = 'first' | 'last' | true;

export type MenuProps = ComponentProps<typeof KobalteDropdownMenu>;

export interface MenuState {
  readonly isOpen: Accessor<boolean>;
  /** Lists have a menu in every row, so the menu itself is made when it first opens. */
  readonly used: Accessor<boolean>;
  readonly change: (open: boolean) => void;
  readonly open: (focus: FirstFocus) => void;
  readonly firstFocus: () => FirstFocus;
  readonly trigger: Accessor<HTMLElement | undefined>;
  readonly setTrigger: Setter<HTMLElement | undefined>;
  readonly triggerId: string;
  readonly contentId: string;
  /** Whether the page behind the menu waits until it is closed. */
  readonly modal: Accessor<boolean>;
  /** What runs once the whole menu has closed and the focus is back. */
  readonly afterClose: (() => void)[];
  /** Everything else that the menu is told. */
  readonly options: MenuProps;
}

const MenuStateContext = createContext<MenuState>();

export const MenuStateProvider = MenuStateContext.Provider;

export const useMenuState = (): MenuState => {
  const state = useContext(MenuStateContext);
  if (!state) throw new Error('A part of a menu stands outside its menu');
  return state;
};

export const createMenuState = (props: MenuProps): MenuState => {
  const [own, setOwn] = createSignal(props.defaultOpen ?? false);
  const [trigger, setTrigger] = createSignal<HTMLElement>();
  const isOpen = () => props.open ?? own();
  let firstFocus: FirstFocus = true;
  const change = (open: boolean) => {
    setOwn(open);
    props.onOpenChange?.(open);
  };
  const [, options] = splitProps(props, ['open', 'defaultOpen', 'onOpenChange', 'modal', 'children']);
  return {
    isOpen,
    used: createMemo<boolean>((used) => used || isOpen(), false),
    change,
    open: (focus) => {
      firstFocus = focus;
      change(true);
    },
    firstFocus: () => firstFocus,
    trigger,
    setTrigger,
    triggerId: createUniqueId(),
    contentId: createUniqueId(),
    modal: () => props.modal ?? true,
    afterClose: [],
    options,
  };
};

/** Inside Kobalte's menu: tells it of the trigger, which stands outside, and of the row that comes first. */
export const AdoptTrigger = () => {
  const state = useMenuState();
  const menu = useMenuContext();
  createComputed(() => {
    const trigger = state.trigger();
    if (trigger) menu.setTriggerRef(trigger);
  });
  createComputed(() => state.isOpen() && menu.open(state.firstFocus()));
  createEffect(() => state.trigger() && onCleanup(menu.registerTriggerId(state.trigger()?.id ?? '')));
  return null;
};

interface TriggerProps extends Omit<ComponentProps<'button'>, 'ref'> {
  as?: ValidComponent;
  ref?: (element: HTMLElement) => void;
}

const call = <E extends Event>(handler: unknown, event: E): void => {
  if (typeof handler === 'function') handler(event);
};

/** Opens on the press, as menus of the system do, and by keyboard. Draws a plain button, or what `as` names. */
export const MenuTrigger: <Control extends ValidComponent = 'button'>(
  props: ComponentProps<Control> & { as?: Control },
) => JSX.Element = (props: TriggerProps) => {
  const state = useMenuState();
  const [own, rest] = splitProps(props, ['as', 'ref', 'onPointerDown', 'onClick', 'onKeyDown']);
  const toggle = () => (state.isOpen() ? state.change(false) : state.open(true));
  let pressed = false;
  return (
    <Dynamic
      component={own.as ?? 'button'}
      type="button"
      id={state.triggerId}
      aria-haspopup="true"
      aria-expanded={state.isOpen()}
      aria-controls={state.isOpen() ? state.contentId : undefined}
      {...rest}
      ref={(element: HTMLElement) => {
        state.setTrigger(element);
        own.ref?.(element);
      }}
      onPointerDown={(event: PointerEvent) => {
        call(own.onPointerDown, event);
        pressed = event.pointerType !== 'touch' && event.button === 0;
        if (pressed && !event.defaultPrevented && !props.disabled) toggle();
      }}
      onClick={(event: MouseEvent) => {
        call(own.onClick, event);
        // A finger opens as it lifts, and so does a screen reader, which presses nothing.
        if (!pressed && !event.defaultPrevented && !props.disabled) toggle();
        pressed = false;
      }}
      onKeyDown={(event: KeyboardEvent) => {
        call(own.onKeyDown, event);
        const focus = { Enter: 'first', ' ': 'first', ArrowDown: 'first', ArrowUp: 'last' }[event.key];
        if (!focus || event.defaultPrevented || props.disabled) return;
        event.preventDefault();
        event.stopPropagation();
        state.open(focus as FirstFocus);
      }}
    />
  );
};
