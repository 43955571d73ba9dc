/*
 * Shows the layers that open above a page: a dialog with a menu and a popover inside it, a
 * confirmation that fails, and tooltips. The two dialogs are small components, each with its own
 * open signal, so opening one does not touch the other. Nothing is really moved or deleted; the
 * buttons only change what is open.
 */
import { Button } from '@tevu/ui/button.tsx';
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { CalendarIcon, HouseIcon, TrashIcon, UsersIcon } from '@tevu/ui/icon.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { MotionTooltip } from '@tevu/ui/motion-tooltip.tsx';
import { Popover } from '@tevu/ui/popover.tsx';
import { Tooltip } from '@tevu/ui/tooltip.tsx';
import { createSignal, For } from 'solid-js';
import { long, Row, Specimen } from './frame/specimen.tsx';

/**
 * Puts a dropdown menu and a popover inside an open dialog, the case where stacking, focus and
 * closing by an outside click can get in each other's way.
 */
const MoveAgent = () => {
  // The dialog also writes here through `onOpenChange`, so a close that it starts itself keeps the
  // signal in step. Without that, the signal would stay true and the next click on the button
  // would change nothing.
  const [open, setOpen] = createSignal(false);
  return (
    <>
      <Button variant="secondary" onClick={() => setOpen(true)}>
        Move an agent
      </Button>
      <Dialog open={open()} onOpenChange={setOpen}>
        <Dialog.Content>
          <Dialog.Title>Move Otto to another server</Dialog.Title>
          <Dialog.Description>Its memory and files go with it. Chats stay readable here.</Dialog.Description>
          <div style={{ display: 'flex', gap: '8px', 'margin-top': '16px' }}>
            <DropdownMenu>
              <DropdownMenu.Trigger as={Button} variant="outline" size="sm">
                Choose a server
              </DropdownMenu.Trigger>
              <DropdownMenu.Content>
                <DropdownMenu.Item>Studio Mara</DropdownMenu.Item>
                <DropdownMenu.Item>Workshop</DropdownMenu.Item>
              </DropdownMenu.Content>
            </DropdownMenu>
            <Popover>
              <Popover.Trigger as={Button} variant="ghost" size="sm">
                What moves?
              </Popover.Trigger>
              <Popover.Content>
                <Popover.Title>What moves</Popover.Title>
                Memory, files, skills and routines.
              </Popover.Content>
            </Popover>
          </div>
          <Dialog.Actions>
            <Button variant="ghost" onClick={() => setOpen(false)}>
              Cancel
            </Button>
            <Button onClick={() => setOpen(false)}>Move</Button>
          </Dialog.Actions>
          <Dialog.Close />
        </Dialog.Content>
      </Dialog>
    </>
  );
};

/**
 * Walks through the failing path of a confirmation. `onConfirm` never closes the dialog, so
 * `onCancel` is the only handler here that does.
 */
const DeleteAgent = () => {
  // Starts open, unlike the other dialog, so the confirmation is on screen as soon as the page
  // loads.
  const [open, setOpen] = createSignal(true);
  return (
    <>
      <Button variant="destructive" onClick={() => setOpen(true)}>
        Delete an agent
      </Button>
      <ConfirmDialog
        open={open()}
        tone="destructive"
        initialFocus="cancel"
        title="Delete Otto?"
        description="Its chats, memory and files go too. This cannot be undone."
        confirmIcon={<TrashIcon />}
        confirmLabel="Delete"
        pendingLabel="Deleting…"
        onCancel={() => setOpen(false)}
        onConfirm={async () => {
          // Keeps the promise pending for 800 ms, long enough to see the waiting state with
          // `Deleting…`.
          await new Promise((resolve) => setTimeout(resolve, 800));
          // Rejects every time, which hands `ConfirmDialog` an error to deal with. Opening it and
          // confirming again gives the same result.
          throw new Error('The file is in use');
        }}
      />
    </>
  );
};

/**
 * `as const` keeps each entry a pair, so the loop can take a string and an icon component out of
 * it; a plain array would mix both types. The long middle label makes the tooltip change its width
 * as it travels between neighbours.
 */
const rail = [
  ['Home', HouseIcon],
  ['Everything that your agents have planned', CalendarIcon],
  ['People', UsersIcon],
] as const;

/**
 * The icon buttons carry their label twice, as tooltip and as `aria-label`, because an icon alone
 * gives a screen reader no name.
 */
export default () => (
  <>
    <Specimen title="Dialogs">
      <Row>
        <MoveAgent />
        <DeleteAgent />
      </Row>
    </Specimen>
    <Specimen title="One tooltip that travels">
      <div style={{ display: 'grid', width: 'max-content' }}>
        <For each={rail}>
          {([label, Icon]) => (
            <MotionTooltip content={label}>
              <Button size="icon" variant="ghost" aria-label={label}>
                <Icon />
              </Button>
            </MotionTooltip>
          )}
        </For>
      </div>
    </Specimen>
    <Specimen title="Popover and tooltip">
      <Row>
        <Popover>
          <Popover.Trigger as={Button} variant="secondary">
            Details
          </Popover.Trigger>
          <Popover.Content>
            <Popover.Title>Otto works on your invoices</Popover.Title>
            <p>{long.german}</p>
          </Popover.Content>
        </Popover>
        <Tooltip>
          <Tooltip.Trigger as={Button} variant="ghost">
            Hover
          </Tooltip.Trigger>
          <Tooltip.Content>The plan resets on Monday at 09:00</Tooltip.Content>
        </Tooltip>
      </Row>
    </Specimen>
  </>
);
