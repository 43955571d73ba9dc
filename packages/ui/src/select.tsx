import { Select as KobalteSelect, useSelectContext } from '@kobalte/core/select';
import { type ComponentProps, children, type JSX, Show, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { useField } from './field.tsx';
import { CheckIcon, ChevronsUpDownIcon } from './icon.tsx';
import { createLeaveMotion } from './leave-motion.ts';
import './overlay.css';
import { useOverlayHost } from './overlay-host.ts';
import './select.css';

export type SelectProps<Option, Group = never> = ComponentProps<typeof KobalteSelect<Option, Group>>;

/**
 * One choice out of a short list. It draws a `SelectTrigger` and a `SelectContent` unless it gets its own, and each row
 * shows the option's text value.
 */
export const Select = <Option, Group = never>(props: SelectProps<Option, Group>) => {
  const [own, rest] = splitProps(props as SelectProps<Option>, ['class', 'children']);
  return (
    <KobalteSelect<Option>
      gutter={4}
      placement="bottom"
      sameWidth
      disallowEmptySelection
      itemComponent={(row) => <SelectItem item={row.item}>{row.item.textValue}</SelectItem>}
      {...rest}
      class={cx('tevu-select', own.class)}
    >
      {own.children ?? (
        <>
          <SelectTrigger />
          <SelectContent />
        </>
      )}
    </KobalteSelect>
  );
};

export interface SelectTriggerProps extends Omit<ComponentProps<'button'>, 'ref'> {
  /** 28, 32 or 36 px high. */
  size?: 'sm' | 'md' | 'lg' | undefined;
  ref?: ((element: HTMLElement) => void) | undefined;
}

export const SelectTrigger = (props: SelectTriggerProps) => {
  const [own, rest] = splitProps(props, ['size', 'class', 'children']);
  const field = useField();
  return (
    <KobalteSelect.Trigger
      id={field?.controlId}
      aria-labelledby={rest['aria-label'] ? undefined : field?.labelId}
      aria-describedby={field?.describedBy}
      data-invalid={field?.invalid ? '' : undefined}
      data-slot="select-trigger"
      data-size={own.size ?? 'md'}
      data-sound-open=""
      data-sound-emphasis="subtle"
      {...rest}
      class={cx('tevu-control', 'tevu-select-trigger', own.class)}
    >
      {own.children ?? <SelectValue />}
      <KobalteSelect.Icon class="tevu-select-trigger-icon" aria-hidden="true">
        <ChevronsUpDownIcon />
      </KobalteSelect.Icon>
    </KobalteSelect.Trigger>
  );
};

export type SelectValueProps<Option> = ComponentProps<typeof KobalteSelect.Value<Option>>;

/** The chosen option on one line: its text value, or what the function given as child answers. */
export const SelectValue = <Option,>(props: SelectValueProps<Option>) => {
  const select = useSelectContext();
  const [own, rest] = splitProps(props, ['class', 'children']);
  const text = () => {
    const state = select.listState();
    const key = state.selectionManager().firstSelectedKey();
    return key === undefined ? '' : state.collection().getItem(key)?.textValue;
  };
  return (
    <KobalteSelect.Value<Option> {...rest} class={cx('tevu-select-value', own.class)}>
      {own.children ?? text()}
    </KobalteSelect.Value>
  );
};

export interface SelectContentProps extends Omit<ComponentProps<'div'>, 'ref' | 'style'> {
  /** The element to draw the list in: the dialog around it, else the body, when absent. */
  mount?: HTMLElement | undefined;
  /** What stands under the rows, apart from them. */
  footer?: JSX.Element;
}

const Panel = (props: SelectContentProps) => {
  const [own, rest] = splitProps(props, ['mount', 'footer', 'class']);
  const host = useOverlayHost();
  const leave = createLeaveMotion(() => own.mount ?? host());
  const footer = children(() => own.footer);
  let panel: HTMLElement | undefined;
  return (
    <KobalteSelect.Content
      ref={(element: HTMLElement) => {
        panel = element;
        leave(element);
      }}
      data-slot="select-content"
      {...rest}
      class={cx('tevu-select-content', own.class)}
    >
      <KobalteSelect.Listbox class="tevu-select-listbox" scrollRef={() => panel} />
      <Show when={footer.toArray().length > 0}>
        <div class="tevu-select-footer">{footer()}</div>
      </Show>
    </KobalteSelect.Content>
  );
};

export const SelectContent = (props: SelectContentProps) => {
  const host = useOverlayHost();
  return (
    <KobalteSelect.Portal mount={props.mount ?? host()}>
      <Panel {...props} />
    </KobalteSelect.Portal>
  );
};

export type SelectItemProps = ComponentProps<typeof KobalteSelect.Item>;

export const SelectItem = (props: SelectItemProps) => {
  const [own, rest] = splitProps(props, ['class', 'children']);
  return (
    <KobalteSelect.Item data-slot="select-item" data-sound-select="" {...rest} class={cx('tevu-select-item', own.class)}>
      <KobalteSelect.ItemLabel class="tevu-select-item-label">{own.children}</KobalteSelect.ItemLabel>
      <KobalteSelect.ItemIndicator class="tevu-select-item-indicator">
        <CheckIcon />
      </KobalteSelect.ItemIndicator>
    </KobalteSelect.Item>
  );
};
