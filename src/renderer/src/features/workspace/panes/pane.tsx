/*
 * Shows one chat as a sheet at the box it is given, and links it to its pane in the layout. The
 * pane is known by its id, while the agent in it can change through a drop or a swap: the sheet
 * then stays and only the chat inside is built anew. A press or a focus inside reports the pane as
 * the focused one, and the header of the chat reaches the pane through the context.
 */
import { createComputed, createMemo, on, Show } from 'solid-js';
import { ZoneBoundary } from '../../../zone-boundary.tsx';
import { agentChat, chatKey } from '../../conversation/model/chat-target.ts';
import { carryRightPanel } from '../../conversation/panel/right-panel.ts';
import { useServers } from '../../servers/servers-context.tsx';
import { useAgents } from '../agents-context.tsx';
import { useLayout } from '../layout-context.tsx';
import { OpenChat } from '../open-chat.tsx';
import { type PaneChrome, PaneChromeContext } from './pane-chrome.ts';
import type { Box } from './pane-fit.ts';
import { firstLeaf, leafById, type PaneLayout, paneCount } from './pane-layout.ts';

interface PaneProps {
  readonly id: string;
  readonly layout: PaneLayout;
  readonly box: Box | undefined;
}

/** The sheet of one chat. */
export const Pane = (props: PaneProps) => {
  const { agentOf, panes } = useAgents();
  const { isSmallWindow } = useLayout();
  // Read once, so a server must be active when the pane is created, and the chat keys keep to that
  // server.
  const serverId = useServers().activeServerId()!;
  const agentId = createMemo(() => leafById(props.layout, props.id)?.agentId);
  const keyOf = (id: string): string => chatKey(agentChat(serverId, id));
  // Skips the first run, when there is no agent before, and a pane whose leaf is gone. It acts
  // only when another agent takes over this same pane.
  createComputed(on(agentId, (next, before) => next && before && carryRightPanel(keyOf(before), keyOf(next))));
  const isFocused = (): boolean => props.layout.focusedLeafId === props.id;
  // Runs in the capture phase of a press, before the handlers inside the chat, and again when
  // focus enters. The repeat costs nothing: `focus` answers the same layout, and nothing is saved.
  const claim = (): void => panes.focusPane(props.id);
  const chrome: PaneChrome = {
    isFocused,
    close: () => (paneCount(props.layout) > 1 ? () => panes.closePane(props.id) : null),
    // The first pane can be hidden for want of room, but the focused one never is, so in a small
    // window a visible pane has the way to the chats.
    showsChats: () => isSmallWindow() && (isFocused() || firstLeaf(props.layout.root).id === props.id),
  };
  return (
    <section
      class="sheet"
      classList={{ 'split-pane-focused': isFocused() }}
      data-pane-id={props.id}
      tabIndex={-1}
      aria-label={agentOf(agentId())?.name}
      style={{
        left: `${props.box?.x}px`,
        top: `${props.box?.y}px`,
        width: `${props.box?.width}px`,
        height: `${props.box?.height}px`,
      }}
      on:pointerdown={{ handleEvent: claim, capture: true }}
      onFocusIn={claim}
    >
      <PaneChromeContext.Provider value={chrome}>
        <ZoneBoundary zone="chat" centered>
          <Show when={agentId()} keyed>
            {(shown) => <OpenChat agentId={shown} />}
          </Show>
        </ZoneBoundary>
      </PaneChromeContext.Provider>
    </section>
  );
};
