/*
 * Draws the open spaces as a row of dots, with a popover list for all of them and the dialogs that
 * create, rename, archive and restore. The controller owns the spaces and carries out the changes;
 * the component keeps only matters of view. The measured width gives the number of places, these
 * give the range of shown ids, and the ids bound the arrow keys and the focus. The open dialog is
 * kept in the spaces context, and closing it may hand the focus back to a dot.
 */
import { LayoutGridIcon, PlusIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Popover } from '@tevu/ui/popover.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { actionToast } from '@tevu/ui/toast.tsx';
import { createMemo, createSignal, For, onCleanup, onMount, Show } from 'solid-js';
import { isMac } from '../../window/platform-context.tsx';
import { type SpaceDialog, useSpaces } from '../spaces-context.tsx';
import { ArchiveSpaceDialog } from './archive-space-dialog.tsx';
import { ArchivedSpacesDialog } from './archived-spaces-dialog.tsx';
import { CreateSpaceButton } from './create-space-button.tsx';
import { type HostSpaces, SpaceError } from './host-spaces.ts';
import './sidebar-spaces.css';
import { SpaceDot } from './space-dot.tsx';
import { dotWindow, hiddenTone, spaceShortcut } from './space-dots.ts';
import { SpaceNameDialog } from './space-name-dialog.tsx';
import { SpacesList } from './spaces-list.tsx';

/** In pixels: what a dot takes, and how much more the one of the shown space. */
const DOT = { width: 20, current: 12 };

interface SidebarSpacesProps {
  readonly controller: HostSpaces;
  /** The sidebar is narrow: there is room for one button. */
  readonly compact: boolean;
}

/** The spaces of the server as a row of dots. */
export const SidebarSpaces = (props: SidebarSpacesProps) => {
  const { t } = useText();
  const { spaceDialog: dialog, setSpaceDialog: setDialog } = useSpaces();
  // The element that opened the list, null while it is closed. Both the "+" count and the grid
  // button set it, so the popover stands at the one that was pressed.
  const [listAnchor, setListAnchor] = createSignal<HTMLElement | null>(null);
  // The dot that `focusDot` chose last. It may name a space that has left the row; `reachable`
  // then passes over it.
  const [reachableId, setReachableId] = createSignal<string | null>(null);
  const [places, setPlaces] = createSignal(1);
  let row!: HTMLDivElement;

  const spaces = () => props.controller.spaces();
  const currentId = () => props.controller.currentId();
  const spaceOf = (id: string | null) => spaces().find((space) => space.id === id);
  const indexOf = (id: string | null) => spaces().findIndex((space) => space.id === id);
  const currentIndex = () => indexOf(currentId());
  const shownWindow = createMemo(() => dotWindow(spaces().length, currentIndex(), places()));
  // Ids and not the spaces themselves: each snapshot makes new objects, and `For` compares by
  // identity. Strings let a dot keep its element, and the focus on it, when only a name or badge
  // changes.
  const shownIds = createMemo(() => {
    const { start, count } = shownWindow();
    return spaces()
      .slice(start, start + count)
      .map(({ id }) => id);
  });
  // The dot focused last comes first, then the current space, then the first dot. With b and c in
  // the row, a focused last and c current, the answer is c. It is undefined only when the row is
  // empty.
  const reachable = () => [reachableId(), currentId()].find((id) => id !== null && shownIds().includes(id)) ?? shownIds()[0];

  const choose = async (id: string): Promise<void> => {
    // Both names are read before the wait, because a failed switch can change the current space
    // and a refresh can remove the wanted one.
    const name = spaceOf(id)?.name ?? '';
    const before = spaceOf(currentId())?.name ?? '';
    setListAnchor(null);
    try {
      await props.controller.select(id);
    } catch (failure) {
      const isOffline = failure instanceof SpaceError && failure.failure === 'offline';
      // The toast has no time limit, so the way to retry does not vanish. Retrying runs `choose`
      // afresh and reads the names again.
      actionToast.error(t('space.switch.failed.title', { name }), {
        description: isOffline ? t('space.switch.offline', { name }) : t('space.switch.failed.body', { current: before }),
        duration: Number.POSITIVE_INFINITY,
        action: { label: t('common.retry'), onClick: () => void choose(id) },
      });
    }
  };
  const move = async (id: string, offset: -1 | 1): Promise<void> => {
    const name = spaceOf(id)?.name ?? '';
    try {
      await props.controller.move(id, offset);
    } catch {
      const description = props.controller.offline() ? t('space.offline.mutations') : undefined;
      actionToast.error(t('space.move.failed', { name }), { description });
    }
  };

  const focusDot = (id: string | undefined): void => {
    if (id === undefined) return;
    // Set before the focus moves, so that the dot is already the reachable one when it takes it.
    // `CSS.escape` keeps an id with special characters from breaking the selector.
    setReachableId(id);
    row.querySelector<HTMLElement>(`[data-space-id="${CSS.escape(id)}"]`)?.focus();
  };
  // Plain arrows, Home and End move the focus among the shown dots; Alt with an arrow moves the
  // space itself. Focus stops at the ends: on the last of three dots ArrowRight gives min(3, 2) =
  // 2, the same dot.
  const followDotKey = (id: string, event: KeyboardEvent): void => {
    const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
    const ids = shownIds();
    const place = ids.indexOf(id);
    const step = key === 'ArrowLeft' ? -1 : 1;
    if (altKey && (key === 'ArrowLeft' || key === 'ArrowRight')) {
      // Prevented even for a person who may not manage spaces, since Alt with an arrow can
      // otherwise take a browser through its history.
      event.preventDefault();
      // Moving the element in the row can lose the focus, so it is set again afterwards. `move`
      // catches its own failures, so this also happens after a refusal.
      if (props.controller.canManage()) void move(id, step).then(() => focusDot(id));
      return;
    }
    const targets: Readonly<Record<string, number>> = {
      ArrowLeft: Math.max(place - 1, 0),
      ArrowRight: Math.min(place + 1, ids.length - 1),
      Home: 0,
      End: ids.length - 1,
    };
    const target = targets[key];
    // Other keys have no target and keep their usual effect, and so do these four when a modifier
    // is held.
    if (target === undefined || altKey || ctrlKey || metaKey || shiftKey) return;
    event.preventDefault();
    focusDot(ids[target]);
  };

  onMount(() => {
    // The extra width of the current dot is taken off before dividing. A row of 120 pixels gives
    // (120 - 12) / 20 = 5.4, so 5 places.
    const observer = new ResizeObserver(() => setPlaces(Math.floor((row.clientWidth - DOT.current) / DOT.width)));
    observer.observe(row);
    const followShortcut = (event: KeyboardEvent): void => {
      const direction = spaceShortcut(event, isMac);
      if (direction === null) return;
      event.preventDefault();
      // From where the window is going, so that quick presses add up.
      const next = spaces()[indexOf(props.controller.pendingId() ?? currentId()) + (direction === 'next' ? 1 : -1)];
      // Past either end there is no space, so the shortcut stops there instead of going round.
      // With no current space the index is -1, and "next" reaches the first one.
      if (next) void choose(next.id);
    };
    addEventListener('keydown', followShortcut);
    onCleanup(() => {
      observer.disconnect();
      removeEventListener('keydown', followShortcut);
    });
  });

  // Before the first snapshot there are no spaces and the limit is 0, so this is true until the
  // host has answered.
  const isLimitReached = () => spaces().length >= props.controller.limit();
  // The timeout lets the closing dialog return the focus first. A dot takes it only when it has
  // fallen to the body, so focus that has settled elsewhere is left alone.
  const closeDialog = (): void => {
    setDialog(null);
    // The dot of a space that was archived has gone, and the focus with it.
    setTimeout(() => document.activeElement === document.body && focusDot(reachable()));
  };
  /** Before the list closes: the focus will go back to what opened that. */
  const openFromList = (kind: 'create' | 'archived'): void => {
    setDialog({ kind });
    setListAnchor(null);
  };
  // Gives an id only while that dialog is open and its space is still among the open ones, so a
  // space archived elsewhere closes its dialog. Being a string, it lets the `keyed` blocks below
  // keep a dialog, and what was typed, through a refresh, but build a new one for another space.
  const spaceIn = (kind: SpaceDialog['kind']) => (dialog()?.kind === kind ? spaceOf(dialog()?.id ?? null)?.id : undefined);

  // `canMove` looks at the neighbour in the whole list, not in the row: with five of eight spaces
  // shown, the fifth dot can still move right.
  return (
    <div class="sidebar-spaces" data-compact={props.compact ? '' : undefined}>
      <div ref={row} class="space-dots" role="toolbar" aria-label={t('space.list.title')}>
        <For each={shownIds()}>
          {(id) => (
            <Show when={spaceOf(id)}>
              {(space) => (
                <SpaceDot
                  space={space()}
                  isCurrent={id === currentId()}
                  isPending={id === props.controller.pendingId()}
                  isReachable={id === reachable()}
                  canManage={props.controller.canManage()}
                  onChoose={() => void choose(id)}
                  onKeyDown={(event) => followDotKey(id, event)}
                  onRename={() => setDialog({ kind: 'rename', id })}
                  canMove={(offset) => spaces()[indexOf(id) + offset] !== undefined}
                  onMove={(offset) => void move(id, offset)}
                  onArchive={() => setDialog({ kind: 'archive', id })}
                />
              )}
            </Show>
          )}
        </For>
        <Show when={shownWindow().hidden}>
          {(count) => (
            <button
              type="button"
              class="space-more"
              data-tone={hiddenTone(spaces(), shownWindow(), currentId()).tone ?? undefined}
              aria-label={t('space.list.more', { count: count() })}
              aria-haspopup="dialog"
              onClick={({ currentTarget }) => setListAnchor(currentTarget)}
            >
              +{count()}
            </button>
          )}
        </Show>
      </div>
      <IconButton
        size="icon-sm"
        label={t('space.list.open')}
        aria-haspopup="dialog"
        aria-expanded={listAnchor() !== null}
        aria-keyshortcuts={isMac ? 'Meta+Shift+BracketLeft Meta+Shift+BracketRight' : 'Control+PageUp Control+PageDown'}
        onClick={(event) => setListAnchor(event.currentTarget)}
      >
        <LayoutGridIcon />
      </IconButton>
      <Show when={props.controller.canManage() && !props.compact}>
        <CreateSpaceButton
          controller={props.controller}
          class="sidebar-spaces-add"
          size="icon-sm"
          label={t('space.create.action')}
          onCreate={() => setDialog({ kind: 'create' })}
        >
          <PlusIcon />
        </CreateSpaceButton>
      </Show>

      <Popover
        open={listAnchor() !== null}
        onOpenChange={(open) => open || setListAnchor(null)}
        anchorRef={() => listAnchor() ?? undefined}
        placement="top-end"
      >
        <Popover.Content class="spaces-popover">
          <Popover.Title class="tevu-visually-hidden">{t('space.list.title')}</Popover.Title>
          <SpacesList
            controller={props.controller}
            onChoose={(id) => void choose(id)}
            onCreate={() => openFromList('create')}
            onOpenArchive={() => openFromList('archived')}
          />
        </Popover.Content>
      </Popover>

      <Show when={dialog()?.kind === 'create'}>
        <SpaceNameDialog
          mode="create"
          limit={props.controller.limit()}
          limitReached={isLimitReached()}
          onSubmit={(name) => props.controller.create(name)}
          onClose={closeDialog}
        />
      </Show>
      <Show when={spaceIn('rename')} keyed>
        {(id) => (
          <SpaceNameDialog
            mode="rename"
            currentName={spaceOf(id)?.name}
            limit={props.controller.limit()}
            limitReached={isLimitReached()}
            onSubmit={(name, options) => props.controller.rename(id, name, options)}
            onClose={closeDialog}
          />
        )}
      </Show>
      <Show when={spaceIn('archive')} keyed>
        {(id) => <ArchiveSpaceDialog controller={props.controller} space={spaceOf(id)!} onClose={closeDialog} />}
      </Show>
      <Show when={dialog()?.kind === 'archived'}>
        <ArchivedSpacesDialog controller={props.controller} onClose={closeDialog} />
      </Show>
    </div>
  );
};
