/*
 * Lays out the side panel: a header, and under it the selected pane, or the launcher while none is
 * selected. One width signal feeds both the resizer and the CSS variable of the sheet, so the
 * sheet follows a drag at once, while storage is written only when the drag ends.
 */
import { PanelResizer } from '@tevu/ui/panel-resizer.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, createUniqueId, Show } from 'solid-js';
import { ZoneBoundary } from '../../../zone-boundary.tsx';
import { readPanelWidth, savePanelWidth } from '../../workspace/panel-width.ts';
import './side-panel.css';
import { useSidePanel } from './side-panel-context.ts';
import { SidePanelHeader } from './side-panel-header.tsx';
import { SidePanelLauncher } from './side-panel-launcher.tsx';

const WIDTH_KEY = 'tevu:side-panel-width';
const WIDTH = { least: 280, initial: 400, most: 900 };
/**
 * Lives outside the component, so the width outlasts the closing of the panel and is shared by
 * every panel in the window. Storage is read once, when the module loads.
 */
const [width, setWidth] = createSignal(readPanelWidth(WIDTH_KEY, WIDTH.initial, WIDTH.least, WIDTH.most));

/** A sheet beside the chat, or over it where there is no room for both. */
export const SidePanel = () => {
  const { t } = useText();
  const { selectedPane, sidePanelCovers, toggleSidePanel } = useSidePanel();
  const id = createUniqueId();
  // Ties the header to the pane's element; while the launcher shows, no element bears this id.
  const contentId = createUniqueId();
  // Must be read during setup, before anything in the panel can take the focus.
  const opener = document.activeElement;
  const close = (): void => {
    toggleSidePanel();
    // The check is needed because activeElement may be null or an element of another kind.
    if (opener instanceof HTMLElement) opener.focus();
  };
  return (
    <>
      <Show when={!sidePanelCovers()}>
        <PanelResizer
          class="side-panel-resizer"
          label={t('conversation.sidePanel.resize')}
          controls={id}
          direction="right"
          value={width()}
          defaultValue={WIDTH.initial}
          min={WIDTH.least}
          max={WIDTH.most}
          onResize={setWidth}
          onResizeEnd={(settled) => savePanelWidth(WIDTH_KEY, settled)}
        />
      </Show>
      <aside
        id={id}
        class="side-panel"
        aria-label={t('conversation.sidePanel.label')}
        style={{ '--side-panel-width': `${width()}px` }}
      >
        <SidePanelHeader controls={contentId} onCollapse={close} />
        <Show when={selectedPane()} keyed fallback={<SidePanelLauncher />}>
          {(pane) => (
            <div id={contentId} class="side-panel-pane" role="tabpanel" aria-label={pane.name()} data-pane={pane.id}>
              <ZoneBoundary zone={pane.id} centered>
                <pane.content />
              </ZoneBoundary>
            </div>
          )}
        </Show>
      </aside>
    </>
  );
};
