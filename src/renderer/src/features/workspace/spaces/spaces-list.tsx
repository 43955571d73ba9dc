/*
 * Lists the spaces by name in a listbox, each with its news in words, above a footer for creating
 * a space and opening the archive. Everything shown is read from the controller, and choices go
 * out through the callbacks, so the list itself changes nothing. Wording and tone come from the
 * same helpers as the dots, which keeps both views in agreement.
 */
import { Button } from '@tevu/ui/button.tsx';
import { ArchiveIcon, PlusIcon } from '@tevu/ui/icon.tsx';
import { Listbox, ListboxItem } from '@tevu/ui/listbox.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { CreateSpaceButton } from './create-space-button.tsx';
import type { HostSpaces } from './host-spaces.ts';
import { spaceNews } from './space-dot.tsx';
import { type SpaceItem, spaceTone } from './space-dots.ts';

interface SpacesListProps {
  readonly controller: HostSpaces;
  /**
   * Called with the id of a space, never with an empty selection.
   */
  readonly onChoose: (id: string) => void;
  readonly onCreate: () => void;
  readonly onOpenArchive: () => void;
}

/** Every space by its name, for when a row of dots is not enough. */
export const SpacesList = (props: SpacesListProps) => {
  // Kept whole as well as unpacked, because spaceNews takes the object and picks t out of it.
  const text = useText();
  const { t } = text;
  // The spread hands the listbox an array of its own instead of the controller's readonly one. A
  // change that leaves nothing selected yields no id and is ignored, so the current space stays
  // chosen.
  return (
    <>
      <Listbox<SpaceItem>
        class="spaces-list"
        aria-label={t('space.list.title')}
        options={[...props.controller.spaces()]}
        optionValue="id"
        optionTextValue="name"
        value={[props.controller.currentId() ?? '']}
        onChange={([id]: Set<string>) => id && props.onChoose(id)}
        autoFocus="first"
        renderItem={(item) => (
          <ListboxItem item={item}>
            {item.rawValue.name}
            <Show when={spaceNews(item.rawValue, text)}>
              {(news) => (
                <span class="space-news" data-tone={spaceTone(item.rawValue)}>
                  {news()}
                </span>
              )}
            </Show>
          </ListboxItem>
        )}
      />
      <footer class="spaces-list-actions">
        <Show when={props.controller.canManage()}>
          <CreateSpaceButton controller={props.controller} class="sidebar-spaces-create" onCreate={props.onCreate}>
            <PlusIcon />
            {t('space.create.action')}
          </CreateSpaceButton>
        </Show>
        <Button variant="ghost" onClick={() => props.onOpenArchive()}>
          <ArchiveIcon />
          {t('space.list.archive', { count: props.controller.archived().length })}
        </Button>
      </footer>
    </>
  );
};
