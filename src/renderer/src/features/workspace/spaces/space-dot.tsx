/*
 * Draws one space as a button that is chosen by a click and carries a context menu for renaming,
 * moving and archiving. The component keeps no state of its own: current, pending and reachable
 * come in as props, and each action goes back out through a callback. Its news text is exported,
 * so that other views can tell a space in the same words.
 */
import { addLabelTooltip } from '@tevu/ui/label-tooltip.tsx';
import { ContextMenu } from '@tevu/ui/menu.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { type SpaceItem, spaceTone } from './space-dots.ts';

interface SpaceDotProps {
  readonly space: SpaceItem;
  readonly isCurrent: boolean;
  readonly isPending: boolean;
  /** The one dot that the Tab key reaches. */
  readonly isReachable: boolean;
  /**
   * When false, the trigger is disabled.
   */
  readonly canManage: boolean;
  readonly onChoose: () => void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
  readonly onRename: () => void;
  /**
   * An offset of -1 means left and 1 means right; a false answer disables that menu item.
   */
  readonly canMove: (offset: -1 | 1) => boolean;
  readonly onMove: (offset: -1 | 1) => void;
  readonly onArchive: () => void;
}

/** What a space has to tell, in words. */
export const spaceNews = ({ needsYou, unread }: SpaceItem, { t }: Pick<ReturnType<typeof useText>, 't'>): string | null => {
  // Needing the person outranks the count: with needsYou set and 4 unread, the 4 is not told.
  if (needsYou) return t('space.list.needsYou');
  return unread > 0 ? t('space.list.unread', { count: unread }) : null;
};

/** One space in the row. What can be done with it stands in its menu. */
export const SpaceDot = (props: SpaceDotProps) => {
  const text = useText();
  const { t } = text;
  // The filter drops missing news, so a quiet space is labelled by its name alone, without a
  // trailing comma.
  const label = (): string => [props.space.name, spaceNews(props.space, text)].filter(Boolean).join(', ');
  const nameInTooltip = (dot: HTMLElement): void =>
    addLabelTooltip(dot, {
      // A getter, because the ref runs once: the pending state is read when the content is asked
      // for, not when the button is made.
      get content() {
        return (
          <Show when={props.isPending} fallback={label()}>
            <Spinner size="sm" /> {t('space.switch.opening', { name: props.space.name })}
          </Show>
        );
      },
    });
  // Renaming and archiving wait until the menu has closed, while a move runs as soon as it is
  // selected.
  return (
    <ContextMenu>
      <ContextMenu.Trigger
        as="button"
        type="button"
        ref={nameInTooltip}
        class="space-dot"
        disabled={!props.canManage}
        data-space-id={props.space.id}
        data-tone={spaceTone(props.space) ?? undefined}
        data-pending={props.isPending ? '' : undefined}
        data-sound-navigate=""
        tabIndex={props.isReachable ? 0 : -1}
        aria-label={label()}
        aria-current={props.isCurrent ? 'true' : undefined}
        onClick={() => props.onChoose()}
        onKeyDown={(event: KeyboardEvent) => props.onKeyDown(event)}
      />
      <ContextMenu.Content aria-label={props.space.name}>
        <ContextMenu.Item onSelectAfterClose={() => props.onRename()}>{t('space.menu.rename')}</ContextMenu.Item>
        <ContextMenu.Item disabled={!props.canMove(-1)} onSelect={() => props.onMove(-1)}>
          {t('space.menu.moveLeft')}
        </ContextMenu.Item>
        <ContextMenu.Item disabled={!props.canMove(1)} onSelect={() => props.onMove(1)}>
          {t('space.menu.moveRight')}
        </ContextMenu.Item>
        <ContextMenu.Separator />
        <ContextMenu.Item onSelectAfterClose={() => props.onArchive()}>{t('space.archive.action')}</ContextMenu.Item>
      </ContextMenu.Content>
    </ContextMenu>
  );
};
