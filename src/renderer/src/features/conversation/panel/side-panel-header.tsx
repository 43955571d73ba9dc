import { Maximize2Icon, Minimize2Icon, PlusIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { DropdownMenu } from '@tevu/ui/menu.tsx';
import { followTabKeys } from '@tevu/ui/tab-keys.ts';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import { type ChatPane, useSidePanel } from './side-panel-context.ts';

const CLOSING_KEYS = ['Delete', 'Backspace'];

interface SidePanelHeaderProps {
  /** The id of the element in which the selected pane stands. */
  readonly controls: string;
  readonly onCollapse: () => void;
}

/** The open panes as tabs, and what can be done with the panel as a whole. */
export const SidePanelHeader = (props: SidePanelHeaderProps) => {
  const { t } = useText();
  const panel = useSidePanel();
  let list!: HTMLDivElement;

  const isSelected = (pane: ChatPane): boolean => panel.selectedPane()?.id === pane.id;
  const offered = (): readonly ChatPane[] => panel.sidePanelPanes().filter(({ id }) => !panel.sidePanel().panes.includes(id));
  const followKeys = (event: KeyboardEvent, pane: ChatPane): void => {
    if (!CLOSING_KEYS.includes(event.key)) return;
    event.preventDefault();
    const place = panel.sidePanel().panes.indexOf(pane.id);
    panel.closeSidePanelPane(pane.id);
    // A pane that asks first keeps its tab.
    if (panel.sidePanel().panes.includes(pane.id)) return;
    const tabs = list.querySelectorAll<HTMLElement>('[role="tab"]');
    (tabs[place] ?? tabs[tabs.length - 1])?.focus();
  };

  return (
    <header class="side-panel-header">
      <div
        ref={list}
        class="side-panel-tabs"
        role="tablist"
        aria-label={t('conversation.sidePanel.label')}
        onKeyDown={(event) => followTabKeys(event, 'horizontal')}
      >
        <For each={panel.openTabs()}>
          {(pane, place) => (
            <button
              type="button"
              role="tab"
              class="side-panel-tab"
              data-key={pane.id}
              data-sound-select=""
              aria-selected={isSelected(pane)}
              aria-controls={isSelected(pane) ? props.controls : undefined}
              aria-keyshortcuts="Delete"
              tabIndex={isSelected(pane) || (panel.selectedPane() === null && place() === 0) ? 0 : -1}
              onClick={() => panel.openSidePanelPane(pane.id)}
              onAuxClick={({ button }) => button === 1 && panel.closeSidePanelPane(pane.id)}
              onKeyDown={(event) => followKeys(event, pane)}
            >
              <pane.icon />
              <span class="side-panel-tab-name">{pane.name()}</span>
              {/* For the pointer; the keyboard has Delete. */}
              <span
                class="side-panel-tab-close"
                aria-hidden="true"
                title={t('common.close')}
                onClick={(event) => {
                  event.stopPropagation();
                  panel.closeSidePanelPane(pane.id);
                }}
              >
                <XIcon size="xs" />
              </span>
            </button>
          )}
        </For>
      </div>
      <Show when={panel.selectedPane() !== null && offered().length > 0}>
        <DropdownMenu>
          <DropdownMenu.Trigger as={IconButton} size="icon-sm" label={t('conversation.sidePanel.launcher')}>
            <PlusIcon />
          </DropdownMenu.Trigger>
          <DropdownMenu.Content>
            <For each={offered()}>
              {(pane) => (
                <DropdownMenu.Item icon={<pane.icon />} onSelect={() => panel.openSidePanelPane(pane.id)}>
                  {t('conversation.sidePanel.openPane', { name: pane.name() })}
                </DropdownMenu.Item>
              )}
            </For>
          </DropdownMenu.Content>
        </DropdownMenu>
      </Show>
      <div class="side-panel-actions">
        <Show when={panel.selectedPane() !== null && !panel.isNarrow() && panel.activeRightPanel() !== 'browser-split'}>
          <IconButton
            size="icon-sm"
            label={t(panel.panelMaximized() ? 'conversation.sidePanel.restore' : 'conversation.sidePanel.maximize')}
            onClick={() => panel.setSidePanelMaximized(!panel.panelMaximized())}
          >
            <Show when={panel.panelMaximized()} fallback={<Maximize2Icon />}>
              <Minimize2Icon />
            </Show>
          </IconButton>
        </Show>
        <IconButton size="icon-sm" label={t('conversation.sidePanel.close')} data-sound-tap="close" onClick={props.onCollapse}>
          <XIcon />
        </IconButton>
      </div>
    </header>
  );
};
