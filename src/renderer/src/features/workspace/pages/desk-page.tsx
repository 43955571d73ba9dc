import { PanelLeftIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type Component, onMount, type ParentProps, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { LEFT_PANEL, useLayout } from '../layout-context.tsx';

interface DeskPageProps extends ParentProps {
  /** Stands on the desk, as wide as the column of chats. */
  readonly column?: Component;
  readonly columnLabel?: string;
}

/** A page of the window: a column on the desk, if it has one, and `children`, which are `main` elements with the class "sheet". */
export const DeskPage = (props: DeskPageProps) => {
  const { isDrawerOpen, leftPanelCompact, leftPanelWidth, setDrawerOpen } = useLayout();
  const width = (): number => (leftPanelCompact() ? LEFT_PANEL.default : leftPanelWidth());
  onMount(() => props.column ?? setDrawerOpen(false));
  return (
    <>
      <Show when={props.column}>
        {(column) => (
          <aside class="workspace-sidebar" tabIndex={-1} aria-label={props.columnLabel} style={{ width: `${width()}px` }}>
            <Dynamic component={column()} />
          </aside>
        )}
      </Show>
      <div class="app-middle" inert={isDrawerOpen()}>
        {props.children}
      </div>
    </>
  );
};

/** For the header of a sheet: in a small window the column and the rails come into view only when they are asked for. */
export const OpenColumnButton = () => {
  const { t } = useText();
  const { isDrawerOpen, isSmallWindow, setDrawerOpen } = useLayout();
  return (
    <Show when={isSmallWindow()}>
      <IconButton
        label={t('app.sidebar.show')}
        data-shows-chats=""
        aria-expanded={isDrawerOpen()}
        onClick={() => setDrawerOpen(true)}
      >
        <PanelLeftIcon />
      </IconButton>
    </Show>
  );
};
