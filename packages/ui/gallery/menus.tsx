/*
 * Shows a menu open at its trigger, one behind an icon and one at the pointer. The first and the
 * last share the same Items, so both kinds of menu can be compared entry by entry. Each use of
 * Items creates its own signals, so sorting or muting in one menu does not change the other.
 */
import { Button } from '@tevu/ui/button.tsx';
import { CopyIcon, EllipsisIcon, FolderIcon, PencilIcon, PinIcon, TrashIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { ContextMenu, DropdownMenu } from '@tevu/ui/menu.tsx';
import { createSignal, For } from 'solid-js';
import { long, Specimen } from './frame/specimen.tsx';

/**
 * The position matters as well as the name: it sets how many places the submenu offers, namely 2,
 * 4, 6 and 8.
 */
const sections = ['Product', 'Office', 'People', 'Archive'];

/**
 * Written with DropdownMenu parts but also placed inside ContextMenu.Content, so the entries have
 * to work under either root. They cover hints, descriptions, submenus, check and radio items, and
 * disabled and destructive ones. The long German entry is fixed at unchecked, and the plain items
 * have no action.
 */
const Items = () => {
  // Controlled by the radio group: the value must equal that of one RadioItem, name or time, for
  // an entry to show as chosen.
  const [order, setOrder] = createSignal('name');
  const [muted, setMuted] = createSignal(true);
  return (
    <>
      <DropdownMenu.Item icon={<PencilIcon />} hint="F2">
        Rename
      </DropdownMenu.Item>
      <DropdownMenu.Item icon={<CopyIcon />} description="With its memory and files">
        Duplicate
      </DropdownMenu.Item>
      <For each={sections}>
        {(section, index) => (
          <DropdownMenu.Sub>
            <DropdownMenu.SubTrigger icon={<FolderIcon />}>Move to {section}</DropdownMenu.SubTrigger>
            <DropdownMenu.SubContent>
              <For each={Array.from({ length: 2 + index() * 2 }, (_, place) => place + 1)}>
                {(place) => <DropdownMenu.Item>{`${section}, place ${place}`}</DropdownMenu.Item>}
              </For>
            </DropdownMenu.SubContent>
          </DropdownMenu.Sub>
        )}
      </For>
      <DropdownMenu.Separator />
      <DropdownMenu.CheckboxItem checked={muted()} onChange={setMuted}>
        Muted
      </DropdownMenu.CheckboxItem>
      <DropdownMenu.CheckboxItem checked={false}>{long.german}</DropdownMenu.CheckboxItem>
      <DropdownMenu.Separator />
      <DropdownMenu.Group>
        <DropdownMenu.GroupLabel>Sort by</DropdownMenu.GroupLabel>
        <DropdownMenu.RadioGroup value={order()} onChange={setOrder} aria-label="Sort by">
          <DropdownMenu.RadioItem value="name">Name</DropdownMenu.RadioItem>
          <DropdownMenu.RadioItem value="time">Last message</DropdownMenu.RadioItem>
        </DropdownMenu.RadioGroup>
      </DropdownMenu.Group>
      <DropdownMenu.Separator />
      <DropdownMenu.Item icon={<PinIcon />} disabled>
        Pin
      </DropdownMenu.Item>
      <DropdownMenu.Item icon={<TrashIcon />} destructive>
        Delete
      </DropdownMenu.Item>
    </>
  );
};

/**
 * Only the first menu has defaultOpen, so its content is there without a click; the other two wait
 * for one. Triggers take Button or IconButton through the as prop, and the remaining props, such
 * as variant or label, are meant for that component.
 */
export default () => (
  <>
    <Specimen title="At its trigger">
      <DropdownMenu defaultOpen>
        <DropdownMenu.Trigger as={Button} variant="secondary">
          Options
        </DropdownMenu.Trigger>
        <DropdownMenu.Content>
          <Items />
        </DropdownMenu.Content>
      </DropdownMenu>
    </Specimen>
    <Specimen title="Behind an icon">
      <DropdownMenu placement="bottom-end">
        <DropdownMenu.Trigger as={IconButton} label="More">
          <EllipsisIcon />
        </DropdownMenu.Trigger>
        <DropdownMenu.Content>
          <DropdownMenu.Item>Archive</DropdownMenu.Item>
        </DropdownMenu.Content>
      </DropdownMenu>
    </Specimen>
    <Specimen title="At the pointer">
      <ContextMenu>
        <ContextMenu.Trigger>Press here with the secondary button</ContextMenu.Trigger>
        <ContextMenu.Content>
          <Items />
        </ContextMenu.Content>
      </ContextMenu>
    </Specimen>
  </>
);
