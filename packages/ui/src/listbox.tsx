import { Listbox as KobalteListbox } from '@kobalte/core/listbox';
import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { CheckIcon } from './icon.tsx';
import './select.css';

export type ListboxProps<Option, Group = never> = ComponentProps<typeof KobalteListbox<Option, Group>>;

/** Options that stand on the page itself. Each row shows the option's text value unless `renderItem` draws it. */
export const Listbox = <Option, Group = never>(props: ListboxProps<Option, Group>) => {
  const [own, rest] = splitProps(props as ListboxProps<Option>, ['class']);
  return (
    <KobalteListbox<Option>
      shouldSelectOnPressUp
      disallowEmptySelection
      renderItem={(item) => <ListboxItem item={item}>{item.textValue}</ListboxItem>}
      data-slot="listbox"
      {...rest}
      class={cx('tevu-select-listbox', own.class)}
    />
  );
};

export type ListboxItemProps = ComponentProps<typeof KobalteListbox.Item>;

export const ListboxItem = (props: ListboxItemProps) => {
  const [own, rest] = splitProps(props, ['class', 'children']);
  return (
    <KobalteListbox.Item data-slot="listbox-item" data-sound-select="" {...rest} class={cx('tevu-select-item', own.class)}>
      <KobalteListbox.ItemLabel class="tevu-select-item-label">{own.children}</KobalteListbox.ItemLabel>
      <KobalteListbox.ItemIndicator class="tevu-select-item-indicator">
        <CheckIcon />
      </KobalteListbox.ItemIndicator>
    </KobalteListbox.Item>
  );
};
