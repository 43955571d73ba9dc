import { DropdownMenu as KobalteDropdownMenu } from '@kobalte/core/dropdown-menu';
import { MenuContent, useMenuContext } from '@kobalte/core/menu';
import {
  type ComponentProps,
  createContext,
  createSignal,
  type JSX,
  mergeProps,
  Show,
  splitProps,
  useContext,
  type ValidComponent,
} from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { cx } from './cx.ts';
import { createFocusRestore } from './focus-restore.ts';
import { CheckIcon, ChevronRightIcon } from './icon.tsx';
import './menu.css';
import './overlay.css';
import { createMenuMotion } from './menu-motion.ts';
import { AdoptTrigger, createMenuState, type MenuProps, MenuStateProvider, MenuTrigger, useMenuState } from './menu-root.tsx';
import { useOverlayHost } from './overlay-host.ts';

interface PanelProps {
  /** The element to draw the menu in: the dialog around it, else the body, when absent. */
  mount?: Element | undefined;
  class?: string;
  'aria-label'?: string;
  children?: JSX.Element;
}

export interface MenuContentProps extends PanelProps {
  /** Called as the focus goes back to where it was. Preventing the event leaves the focus alone. */
  onCloseAutoFocus?: (event: Event) => void;
}

const usePanel = (props: PanelProps) => {
  const menu = useMenuContext();
  const host = useOverlayHost();
  const focus = createFocusRestore();
  const motion = createMenuMotion({
    host: () => props.mount ?? host(),
    origin: () => ({ trigger: menu.triggerRef(), group: menu.parentMenuContext()?.contentRef() }),
    triggers: '[aria-haspopup]',
  });
  const attach = (panel: HTMLElement) => {
    const trigger = menu.triggerRef();
    focus.bind(panel, trigger && trigger.tabIndex >= 0 ? trigger : undefined);
    motion(panel);
  };
  return { focus, attach };
};

/** Takes the presses beside the menu, which only close it. Marked as a top layer, so that nothing else hears of them. */
const Backdrop = () => {
  const menu = useMenuContext();
  const close = (event: Event) => {
    event.preventDefault();
    menu.close(true);
  };
  // biome-ignore lint/a11y/noStaticElementInteractions: the keyboard closes a menu with Escape.
  return <div class="tevu-menu-backdrop" data-kb-top-layer="" onPointerDown={close} onContextMenu={close} />;
};

/** Inside the portal: what the panel remembers and moves lives and ends with it. */
const Panel = (props: MenuContentProps) => {
  const { focus, attach } = usePanel(props);
  const { afterClose, contentId } = useMenuState();
  const closed = (event: Event) => {
    props.onCloseAutoFocus?.(event);
    if (!event.defaultPrevented) {
      event.preventDefault();
      focus.restore();
    }
    queueMicrotask(() => {
      for (const action of afterClose.splice(0)) action();
    });
  };
  return (
    <MenuContent
      id={contentId}
      ref={attach}
      class={cx('tevu-menu', props.class)}
      aria-label={props['aria-label']}
      onCloseAutoFocus={closed}
    >
      {props.children}
    </MenuContent>
  );
};

/**
 * Kobalte's own modal menu hides the page from screen readers and puts stops for the Tab key between the items. Here a
 * backdrop keeps the page still.
 */
const Content = (props: MenuContentProps) => {
  const host = useOverlayHost();
  const state = useMenuState();
  return (
    <Show when={state.used()}>
      <KobalteDropdownMenu
        placement="bottom-start"
        gutter={4}
        preventScroll={state.modal()}
        {...state.options}
        modal={false}
        open={state.isOpen()}
        onOpenChange={state.change}
      >
        <AdoptTrigger />
        <KobalteDropdownMenu.Portal mount={props.mount ?? host()}>
          <Show when={state.modal()}>
            <Backdrop />
          </Show>
          <Panel {...props} />
        </KobalteDropdownMenu.Portal>
      </KobalteDropdownMenu>
    </Show>
  );
};

const SubPanel = (props: PanelProps) => {
  const { attach } = usePanel(props);
  return (
    <KobalteDropdownMenu.SubContent ref={attach} class={cx('tevu-menu', props.class)} aria-label={props['aria-label']}>
      {props.children}
    </KobalteDropdownMenu.SubContent>
  );
};

const SubContent = (props: PanelProps) => {
  const host = useOverlayHost();
  return (
    <KobalteDropdownMenu.Portal mount={props.mount ?? host()}>
      <SubPanel {...props} />
    </KobalteDropdownMenu.Portal>
  );
};

interface RowProps {
  icon?: JSX.Element;
  /** A second line that explains the first. */
  description?: JSX.Element;
  /** Stands at the end of the row: a shortcut, or what is chosen now. */
  hint?: JSX.Element;
  children?: JSX.Element;
}

const rowProps = ['icon', 'description', 'hint', 'children', 'class'] as const;

const Row = (props: RowProps & { end?: JSX.Element }) => (
  <>
    {props.icon}
    <span class="tevu-menu-text">
      <span class="tevu-menu-label">{props.children}</span>
      <Show when={props.description}>
        <span class="tevu-menu-description">{props.description}</span>
      </Show>
    </span>
    <Show when={props.hint}>
      <span class="tevu-menu-hint">{props.hint}</span>
    </Show>
    {props.end}
  </>
);

interface ItemProps extends RowProps, Omit<ComponentProps<'div'>, 'children' | 'onChange' | 'onSelect' | 'ref' | 'role'> {
  disabled?: boolean | undefined;
  /** What typing finds, when the row's text is not it. */
  textValue?: string;
  /** On unless it is false. */
  closeOnSelect?: boolean;
}

export interface MenuItemProps extends ItemProps {
  destructive?: boolean | undefined;
  onSelect?: () => void;
  /** Runs when the menu has closed and the focus is back: for what opens a dialog or takes the focus itself. */
  onSelectAfterClose?: () => void;
}

const Item = (props: MenuItemProps) => {
  const [row, own, rest] = splitProps(props, rowProps, ['destructive', 'onSelect', 'onSelectAfterClose']);
  const { afterClose } = useMenuState();
  const select = () => {
    own.onSelect?.();
    if (!own.onSelectAfterClose) return;
    if (props.closeOnSelect === false) own.onSelectAfterClose();
    else afterClose.push(own.onSelectAfterClose);
  };
  return (
    <KobalteDropdownMenu.Item
      data-sound-tap=""
      {...rest}
      class={cx('tevu-menu-item', row.class)}
      data-destructive={own.destructive ? '' : undefined}
      onSelect={select}
    >
      <Row {...row} />
    </KobalteDropdownMenu.Item>
  );
};

export interface MenuCheckboxItemProps extends ItemProps {
  checked?: boolean;
  onChange?: (checked: boolean) => void;
}

const CheckboxItem = (props: MenuCheckboxItemProps) => {
  const [row, rest] = splitProps(props, rowProps);
  return (
    <KobalteDropdownMenu.CheckboxItem
      data-sound-toggle=""
      closeOnSelect={false}
      {...rest}
      class={cx('tevu-menu-item', row.class)}
    >
      <Row {...row} end={<CheckIcon class="tevu-menu-check" />} />
    </KobalteDropdownMenu.CheckboxItem>
  );
};

export interface MenuRadioItemProps extends ItemProps {
  value: string;
}

const RadioItem = (props: MenuRadioItemProps) => {
  const [row, rest] = splitProps(props, rowProps);
  return (
    <KobalteDropdownMenu.RadioItem data-sound-select="" closeOnSelect {...rest} class={cx('tevu-menu-item', row.class)}>
      <Row {...row} end={<CheckIcon class="tevu-menu-check" />} />
    </KobalteDropdownMenu.RadioItem>
  );
};

export interface MenuRadioGroupProps {
  value: string | undefined;
  onChange: (value: string) => void;
  'aria-label'?: string;
  disabled?: boolean;
  children?: JSX.Element;
}

const RadioGroup = (props: MenuRadioGroupProps) => <KobalteDropdownMenu.RadioGroup class="tevu-menu-group" {...props} />;

const Group = (props: { children?: JSX.Element }) => (
  <KobalteDropdownMenu.Group class="tevu-menu-group">{props.children}</KobalteDropdownMenu.Group>
);

/** The heading of a `Group`, which it also names. */
const GroupLabel = (props: { children?: JSX.Element }) => (
  <KobalteDropdownMenu.GroupLabel class="tevu-menu-heading">{props.children}</KobalteDropdownMenu.GroupLabel>
);

const Separator = () => <KobalteDropdownMenu.Separator class="tevu-menu-separator" />;

/** Holds a `SubTrigger` and its `SubContent`, whose first row stands beside the trigger. */
const Sub = (props: ComponentProps<typeof KobalteDropdownMenu.Sub>) => (
  <KobalteDropdownMenu.Sub gutter={4} shift={-6} {...props} />
);

interface SubTriggerProps extends RowProps {
  class?: string;
  disabled?: boolean;
  textValue?: string;
}

const SubTrigger = (props: SubTriggerProps) => {
  const [row, rest] = splitProps(props, rowProps);
  return (
    <KobalteDropdownMenu.SubTrigger {...rest} class={cx('tevu-menu-item', row.class)}>
      <Row {...row} end={<ChevronRightIcon size="sm" />} />
    </KobalteDropdownMenu.SubTrigger>
  );
};

const parts = {
  Item,
  CheckboxItem,
  RadioGroup,
  RadioItem,
  Group,
  GroupLabel,
  Separator,
  Sub,
  SubTrigger,
  SubContent,
  Content,
};

const Dropdown = (props: MenuProps) => <MenuStateProvider value={createMenuState(props)}>{props.children}</MenuStateProvider>;

/** A menu at its trigger. */
export const DropdownMenu = Object.assign(Dropdown, { ...parts, Trigger: MenuTrigger });

const PointerContext = createContext((_: { x: number; y: number }) => {});

const Context = (props: MenuProps) => {
  const [pointer, setPointer] = createSignal({ x: 0, y: 0 });
  const options = mergeProps({ placement: 'right-start' as const, gutter: 2, shift: 2, getAnchorRect: pointer }, props);
  return (
    <PointerContext.Provider value={setPointer}>
      <MenuStateProvider value={createMenuState(options)}>{props.children}</MenuStateProvider>
    </PointerContext.Provider>
  );
};

interface ContextTriggerProps {
  as?: ValidComponent;
  /** Leaves the press to the system's own menu. */
  disabled?: boolean | undefined;
  onContextMenu?: (event: MouseEvent) => void;
}

const ContextTrigger: <Area extends ValidComponent = 'div'>(
  props: Omit<ComponentProps<Area>, 'disabled'> & { as?: Area; disabled?: boolean | undefined },
) => JSX.Element = (props: ContextTriggerProps) => {
  const state = useMenuState();
  const setPointer = useContext(PointerContext);
  const [own, rest] = splitProps(props, ['as', 'disabled', 'onContextMenu']);
  return (
    <Dynamic
      component={own.as ?? 'div'}
      {...rest}
      onContextMenu={(event: MouseEvent) => {
        own.onContextMenu?.(event);
        if (own.disabled || event.defaultPrevented) return;
        event.preventDefault();
        event.stopPropagation();
        setPointer({ x: event.clientX, y: event.clientY });
        state.open(true);
      }}
    />
  );
};

/** A menu at the pointer, on a secondary click or a long touch inside its `Trigger`, and on the keyboard's menu key. */
export const ContextMenu = Object.assign(Context, { ...parts, Trigger: ContextTrigger });
