/*
 * Lays out the settings page: a column with heading, search, section list and build line, and a
 * main area beside it. The section list and the main area stay empty here; their elements go out
 * through `onMounts` for the settings to be drawn into. While the page stands, it also listens for
 * Escape in the whole document.
 */
import type { SettingsMounts } from '@tevu/ui/features/settings/settings-dialog-shell.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, onCleanup, onMount, type ParentProps } from 'solid-js';
import { DeskPage } from '../../workspace/pages/desk-page.tsx';
import { BuildLine } from './build-line.tsx';
import './settings-page.css';

const CLOSES_ITSELF = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]';
const TAKES_WORDS = 'input, textarea, select, [contenteditable]:not([contenteditable="false"])';

interface SettingsPageFrameProps extends ParentProps {
  readonly heading: JSX.Element;
  /** Search results stand in the place of the sections. */
  readonly sectionsHidden: boolean;
  /** Null when the page goes. */
  readonly onMounts: (mounts: SettingsMounts | null) => void;
  readonly onEscape: () => void;
}

/** The page around the settings: it has room for their list of sections, and for the section that is open. */
export const SettingsPageFrame = (props: SettingsPageFrameProps) => {
  const { t } = useText();
  let nav!: HTMLDivElement;
  let column!: HTMLDivElement;
  let content!: HTMLElement;

  // The refs are set only once the elements exist, so the mounts cannot be handed out earlier.
  onMount(() => {
    props.onMounts({ nav, content });
    column.querySelector<HTMLElement>('.settings-page-title')?.focus({ preventScroll: true });
    const follow = (event: KeyboardEvent): void => {
      if (event.key !== 'Escape' || event.defaultPrevented || !(event.target instanceof Element)) return;
      const isInside = column.contains(event.target) || content.contains(event.target);
      // Escape inside an open menu or dialog stays with it, even within the page. A text field
      // counts only outside: Escape in a field of the settings reaches `onEscape`, in a field
      // elsewhere in the window it does not.
      if (event.target.closest(CLOSES_ITSELF) || (!isInside && event.target.closest(TAKES_WORDS))) return;
      event.preventDefault();
      props.onEscape();
    };
    document.addEventListener('keydown', follow);
    // The listener sits on the document and would outlive the page; the null tells the holder to
    // let go of the elements.
    onCleanup(() => {
      document.removeEventListener('keydown', follow);
      props.onMounts(null);
    });
  });

  return (
    <DeskPage
      columnLabel={t('app.settingsPage.title')}
      column={() => (
        <div ref={column} class="settings-page-column">
          {props.heading}
          {props.children}
          <div ref={nav} class="settings-page-nav" hidden={props.sectionsHidden} />
          <BuildLine />
        </div>
      )}
    >
      <main ref={content} class="sheet settings-page" />
    </DeskPage>
  );
};
