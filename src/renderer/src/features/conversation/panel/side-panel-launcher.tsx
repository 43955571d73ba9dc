/*
 * Lists the panes of the side panel as buttons, and a click hands the pane's id to
 * openSidePanelPane. The panes are read from the side panel context inside the markup, so the list
 * follows them as they change.
 */
import { Item, ItemContent, ItemMedia, ItemTitle } from '@tevu/ui/item.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, onMount } from 'solid-js';
import { useSidePanel } from './side-panel-context.ts';

/** What the panel can show, while it shows nothing. */
export const SidePanelLauncher = () => {
  const { t } = useText();
  const { openSidePanelPane, sidePanelPanes } = useSidePanel();
  // Set by the ref before onMount runs. With no panes the query finds no button, and the focus
  // stays where it is.
  let list!: HTMLUListElement;
  // The last tab has closed, and took the focus with it.
  onMount(() => queueMicrotask(() => document.activeElement === document.body && list.querySelector('button')?.focus()));
  return (
    <ul ref={list} class="side-panel-launcher" aria-label={t('conversation.sidePanel.launcher')}>
      <For each={sidePanelPanes()}>
        {(pane) => (
          <li>
            <Item as="button" data-sound-open="" onClick={() => openSidePanelPane(pane.id)}>
              <ItemMedia>
                <pane.icon />
              </ItemMedia>
              <ItemContent>
                <ItemTitle>{t('conversation.sidePanel.openPane', { name: pane.name() })}</ItemTitle>
              </ItemContent>
            </Item>
          </li>
        )}
      </For>
    </ul>
  );
};
