/*
 * Offers a menu for editing and for links at the place of a context menu event. A listener on the
 * document reads the event into one record: position, dialog around it, and what can be done
 * there. The menu draws its items from that record alone, so they describe the moment of the
 * press. Copying a link goes through the clipboard helper, the other commands through the app
 * port, and a failure of either ends in the same toast.
 */
import type { EditCommand } from '@tevu/contracts/app-records';
import { writeClipboardText } from '@tevu/ui/clipboard.ts';
import { ClipboardPasteIcon, CopyIcon, LinkIcon, ScissorsIcon, TextCursorInputIcon } from '@tevu/ui/icon.tsx';
import { ContextMenu } from '@tevu/ui/menu.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createSignal, onCleanup, Show } from 'solid-js';
import { appPort } from '../../ports.ts';

interface Pressed {
  readonly x: number;
  readonly y: number;
  /** The dialog around the place, which would hide a menu that is drawn beside it. */
  readonly dialog: Element | undefined;
  readonly canWrite: boolean;
  readonly hasSelection: boolean;
  readonly link: string | null;
}

/**
 * An element marked as not editable is no field, even though it carries the attribute.
 */
const FIELD = 'input, textarea, [contenteditable]:not([contenteditable="false"])';
/** Inputs without a text of their own, such as a checkbox, have no selection. */
const hasFieldSelection = (field: Element): boolean =>
  field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement
    ? field.selectionStart !== field.selectionEnd
    : document.getSelection()?.isCollapsed === false;

const readPress = ({ target, clientX: x, clientY: y }: MouseEvent): Pressed | null => {
  if (!(target instanceof Element)) return null;
  // The press may land on a child, such as a bold word in an editable text or an icon in a link,
  // so the search goes upwards.
  const field = target.closest(FIELD);
  const link = target.closest<HTMLAnchorElement>('a[href]')?.href ?? null;
  const hasSelection = field ? hasFieldSelection(field) : document.getSelection()?.isCollapsed === false;
  // A read-only field can still offer copy, but not cut or paste.
  const canWrite = field !== null && !field.matches('[readonly], [disabled], [type=checkbox], [type=radio], [type=range]');
  // Nothing to offer, so the caller leaves the event as it is.
  if (!canWrite && !hasSelection && link === null) return null;
  // The ending matches both dialog and alertdialog.
  return { x, y, dialog: target.closest('[role$=dialog]') ?? undefined, canWrite, hasSelection, link };
};

/** For fields, selected text and links, wherever the page has no menu of its own: the browser's would lead out of the application. */
export const EditMenu = () => {
  const { t, errorMessage } = useText();
  const [pressed, setPressed] = createSignal<Pressed | null>(null);
  const [isOpen, setOpen] = createSignal(false);
  const open = (event: MouseEvent): void => {
    // An event whose default is already prevented has been dealt with elsewhere, and gets no
    // second menu.
    const press = event.defaultPrevented ? null : readPress(event);
    if (!press) return;
    event.preventDefault();
    // Set before opening, so that the menu finds its place and its items. It is not cleared on
    // closing; the next press replaces it.
    setPressed(press);
    setOpen(true);
  };
  document.addEventListener('contextmenu', open);
  onCleanup(() => document.removeEventListener('contextmenu', open));

  const report = (failure: unknown): void => void toast.error(errorMessage(failure, t('app.clipboard.copyFailed')));
  const edit = (command: EditCommand) => () => void appPort().editText(command).catch(report);
  // Selected text outside a field gives copy alone. An empty field gives all four commands, with
  // cut and copy disabled. These run after the menu has closed, while the link is copied at once.
  return (
    <ContextMenu open={isOpen()} onOpenChange={setOpen} getAnchorRect={() => pressed() ?? undefined}>
      <ContextMenu.Content mount={pressed()?.dialog} aria-label={t('common.edit')}>
        <Show when={pressed()?.link}>
          {(link) => (
            <ContextMenu.Item icon={<LinkIcon />} onSelect={() => void writeClipboardText(link()).catch(report)}>
              {t('menu.copyLink')}
            </ContextMenu.Item>
          )}
        </Show>
        <Show when={pressed()?.canWrite}>
          <ContextMenu.Item icon={<ScissorsIcon />} disabled={!pressed()?.hasSelection} onSelectAfterClose={edit('cut')}>
            {t('menu.cut')}
          </ContextMenu.Item>
        </Show>
        <Show when={pressed()?.canWrite || pressed()?.hasSelection}>
          <ContextMenu.Item icon={<CopyIcon />} disabled={!pressed()?.hasSelection} onSelectAfterClose={edit('copy')}>
            {t('common.copy')}
          </ContextMenu.Item>
        </Show>
        <Show when={pressed()?.canWrite}>
          <ContextMenu.Item icon={<ClipboardPasteIcon />} onSelectAfterClose={edit('paste')}>
            {t('menu.paste')}
          </ContextMenu.Item>
          <ContextMenu.Separator />
          <ContextMenu.Item icon={<TextCursorInputIcon />} onSelectAfterClose={edit('selectAll')}>
            {t('menu.selectAll')}
          </ContextMenu.Item>
        </Show>
      </ContextMenu.Content>
    </ContextMenu>
  );
};
