/*
 * Lists the archived spaces, each with a button that brings it back. The rows follow the
 * controller's own list, and a restore resolves only after that has been read again, so a restored
 * row goes without any work here. The dialog closes itself after the last one; a failure leaves it
 * open and raises a toast.
 */
import type { Space } from '@tevu/contracts/project-spaces';
import { Button } from '@tevu/ui/button.tsx';
import { Dialog } from '@tevu/ui/dialog.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemGroup, ItemTitle } from '@tevu/ui/item.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { actionToast } from '@tevu/ui/toast.tsx';
import { createSignal, For } from 'solid-js';
import type { HostSpaces } from './host-spaces.ts';

/** The spaces that rest, each with the way back. */
export const ArchivedSpacesDialog = (props: { readonly controller: HostSpaces; readonly onClose: () => void }) => {
  const { t, format } = useText();
  const [restoringId, setRestoringId] = createSignal<string | null>(null);
  const restore = async ({ id, name }: Space): Promise<void> => {
    setRestoringId(id);
    try {
      await props.controller.restore(id);
      // The list is already fresh at this point. With two archived spaces the first restore leaves
      // one and the dialog stays; the second leaves none and closes it.
      if (props.controller.archived().length === 0) props.onClose();
    } catch {
      const title = t('space.archived.restoreFailed', { name });
      // The controller marks itself offline before it rejects, so the reason can be read here.
      // Other failures show the title alone.
      actionToast.error(title, { description: props.controller.offline() ? t('space.offline.mutations') : undefined });
    } finally {
      setRestoringId(null);
    }
  };
  // `open` is fixed, so the dialog goes away only when the parent stops rendering it, which
  // `onClose` asks for.
  return (
    <Dialog open onOpenChange={(open) => open || props.onClose()}>
      <Dialog.Content size="sm">
        <Dialog.Title>{t('space.archived.title')}</Dialog.Title>
        <ItemGroup class="space-dialog-part">
          <For each={props.controller.archived()} fallback={<Dialog.Description>{t('space.archived.empty')}</Dialog.Description>}>
            {(space) => (
              <Item>
                <ItemContent>
                  <ItemTitle>{space.name}</ItemTitle>
                  <ItemDescription>{format.date(Date.parse(space.archivedAt ?? ''), { dateStyle: 'medium' })}</ItemDescription>
                </ItemContent>
                <ItemActions>
                  <Button
                    variant="secondary"
                    size="sm"
                    disabled={!props.controller.canManage()}
                    loading={restoringId() === space.id}
                    onClick={() => restore(space)}
                  >
                    {t('space.archived.restore')}
                  </Button>
                </ItemActions>
              </Item>
            )}
          </For>
        </ItemGroup>
        <Dialog.Close />
      </Dialog.Content>
    </Dialog>
  );
};
