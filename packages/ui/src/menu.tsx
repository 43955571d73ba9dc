import { ContextMenu as KobalteContextMenu } from '@kobalte/core/context-menu';
import { DropdownMenu as KobalteDropdownMenu } from '@kobalte/core/dropdown-menu';
import { useMenuContext } from '@kobalte/core/menu';
import { type Component, type ComponentProps, createContext, type JSX, Show, splitProps, useContext } from 'solid-js';
import { cx } from './cx.ts';
import { createFocusRestore } from './focus-restore.ts';
import { CheckIcon, ChevronRightIcon } from './icon.tsx';
import './menu.css';
import './overlay.css';
import { createMenuMotion } from './menu-motion.ts';
import { useOverlayHost } from './overlay-host.ts';

/** Actions that wait until the whole menu has closed and the focus is back. */
const AfterClose = createContext<(() => void)[]>();

const WithAfterClose = (props: { children?: JSX.Element }) => (
  <AfterClose.Provider value={[]}>{props.children}</AfterClose.Provider>
);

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
  return (panel: HTMLElement) => {
    const trigger = menu.triggerRef();
    focus.bind(panel, trigger && trigger.tabIndex >= 0 ? trigger : undefined);
    motion(panel);
  };
};

/** The menu's own element, inside the portal: what it remembers and moves lives and ends with it. */
const createContent = (Content: typeof KobalteDropdownMenu.Content | typeof KobalteContextMenu.Content) => {
  const Panel: Component<MenuContentProps> = (props) => {
    const panel = usePanel(props);
    const actions = useContext(AfterClose);
    const closed = (event: Event) => {
      props.onCloseAutoFocus?.(event);
      // Kobalte moves the focus after this call, in the same task.
      queueMicrotask(() => {
        for (const action of actions?.splice(0) ?? []) action();
      });
    };
    return (
      <Content ref={panel} class={cx('tevu-menu', props.class)} aria-label={props['aria-label']} onCloseAutoFocus={closed}>
        {props.children}
      </Content>
    );
  };
  return (props: MenuContentProps) => {
    const host = useOverlayHost();
    return (
      <KobalteDropdownMenu.Portal mount={props.mount ?? host()}>
        <Panel {...props} />
      </KobalteDropdownMenu.Portal>
    );
  };
};

const SubPanel: Component<PanelProps> = (props) => {
  const panel = usePanel(props);
  return (
    <KobalteDropdownMenu.SubContent
      ref={panel}
      class={cx('tevu-menu tevu-menu-sub', props.class)}
      aria-label={props['aria-label']}
    >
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
  const actions = useContext(AfterClose);
  const select = () => {
    own.onSelect?.();
    if (!own.onSelectAfterClose) return;
    if (actions && props.closeOnSelect !== false) actions.push(own.onSelectAfterClose);
    else own.onSelectAfterClose();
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
      <Row {...row} end={<ChevronRightIcon size="sm" class="tevu-menu-more" />} />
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
};

const Dropdown = (props: ComponentProps<typeof KobalteDropdownMenu>) => (
  <WithAfterClose>
    <KobalteDropdownMenu placement="bottom-start" gutter={4} {...props} />
  </WithAfterClose>
);

/** A menu at its trigger. `Trigger` draws a plain button, or what its `as` names. */
export const DropdownMenu = Object.assign(Dropdown, {
  ...parts,
  Trigger: KobalteDropdownMenu.Trigger,
  Content: createContent(KobalteDropdownMenu.Content),
});

const Context = (props: ComponentProps<typeof KobalteContextMenu>) => (
  <WithAfterClose>
    <KobalteContextMenu {...props} />
  </WithAfterClose>
);

/** A menu at the pointer, on a secondary click or a long touch inside its `Trigger`. */
export const ContextMenu = Object.assign(Context, {
  ...parts,
  Trigger: KobalteContextMenu.Trigger,
  Content: createContent(KobalteContextMenu.Content),
});
