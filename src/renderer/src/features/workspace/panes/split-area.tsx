/*
 * Lays out the open chats of one place and turns keys, tabs, dividers and drags into changes of
 * the arrangement. The measured size and the layout decide which panes fit; the visible ones are
 * placed in pixels, and the hidden ones become tabs. Everything drawn derives from these memos, so
 * an action only has to change the arrangement through `panes`, and the new layout comes back
 * through the props. The state held here is the measured size and the place under a drag.
 */
import { Button } from '@tevu/ui/button.tsx';
import { AgentAvatar } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, createSignal, For, onCleanup, onMount, Show } from 'solid-js';
import { useComposers } from '../../composer/composers-context.tsx';
import { useConversation } from '../../conversation/conversation-context.tsx';
import { useServers } from '../../servers/servers-context.tsx';
import { isMac } from '../../window/platform-context.tsx';
import { useAgents } from '../agents-context.tsx';
import { carriedChat } from './chat-drag.ts';
import { Pane } from './pane.tsx';
import { fitPanes, placePanes, type Size, visibleTree, zoneAt, zoneRect } from './pane-fit.ts';
import { paneShortcut } from './pane-keys.ts';
import { type DropZone, edgeAllowed, leafById, leafOfAgent, neighbourLeaf, type PaneLayout } from './pane-layout.ts';
import './split-area.css';
import { agentChat } from '../../conversation/model/chat-target.ts';
import { SplitDivider } from './split-divider.tsx';

/** Above the sheets, for the chats without room. */
const TABS_HEIGHT = 36;

/**
 * Lets a memo keep its old list when the ids and their order are the same, so that what reads it
 * does not run again.
 */
const isSameList = (one: readonly string[], other: readonly string[]): boolean => one.join(' ') === other.join(' ');

interface DropPlace {
  readonly paneId: string;
  readonly zone: DropZone;
}

/** The open chats, each on its own sheet. Those that find no room wait in a row of tabs above. */
export const SplitArea = (props: { readonly layout: PaneLayout }) => {
  const { t } = useText();
  const { agentOf, panes } = useAgents();
  const { unreadReplies } = useConversation();
  const { focusComposer } = useComposers();
  const serverId = useServers().activeServerId()!;
  // Zero until the first measurement, at which only the focused pane counts as visible.
  const [size, setSize] = createSignal<Size>({ width: 0, height: 0 });
  const [dropPlace, setDropPlace] = createSignal<DropPlace | null>(null);
  // `area` includes the tabs and is what gets measured. `stage` lies below them, and the boxes of
  // the panes count from its corner.
  let area!: HTMLElement;
  let stage!: HTMLDivElement;

  onMount(() => {
    const measure = (): void => {
      setSize({ width: area.clientWidth, height: area.clientHeight });
    };
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(area);
    onCleanup(() => observer.disconnect());
  });

  /** Once there are tabs, they need room too. */
  const fitted = createMemo(() => {
    // Fits twice, because the tabs take 36 pixels that the first pass did not count. With p1 left
    // of p2 above p3, the focus on p3 and a window of 600 by 570, the first pass hides only p1.
    // The column left over needs 568 but now has 534, so p2 goes too.
    const whole = fitPanes(props.layout, size());
    if (whole.hidden.length === 0) return { ...whole, box: { x: 0, y: 0, ...size() } };
    const rest = { ...size(), height: size().height - TABS_HEIGHT };
    return { ...fitPanes(props.layout, rest), box: { x: 0, y: 0, ...rest } };
  });
  const hidden = createMemo(() => new Set(fitted().hidden));
  // The tree is never null, as `fitPanes` keeps the focused pane. Hidden panes are taken out
  // first, so their sides claim no room.
  const placed = createMemo(() => placePanes(visibleTree(props.layout, hidden())!, fitted().box));
  // By their ids, so that a chat stays as it is while the others move around it.
  const paneIds = createMemo(() => placed().panes.map(({ id }) => id), [], { equals: isSameList });
  // Dragging a divider changes the ratio but not the ids, so the divider under the pointer stays
  // mounted.
  const dividerIds = createMemo(() => placed().dividers.map(({ id }) => id), [], { equals: isSameList });
  const hiddenIds = createMemo(() => fitted().hidden, [], { equals: isSameList });

  // The arrangement changes first, because a hidden pane has no element until the focus brings it
  // back. That can hide others: in 600 by 800, with p1 left of p2 above p3, choosing the hidden p1
  // leaves no width for either of them.
  const focusPane = (paneId: string): void => {
    panes.focusPane(paneId);
    const pane = stage.querySelector<HTMLElement>(`[data-pane-id="${CSS.escape(paneId)}"]`);
    const agentId = leafById(props.layout, paneId)?.agentId;
    if (agentId !== undefined) focusComposer(agentChat(serverId, agentId));
    // The sheet itself takes the focus only when it is not yet somewhere inside, so a composer
    // that has just received it keeps it.
    if (!pane?.contains(document.activeElement)) pane?.focus({ preventScroll: true });
  };
  // Hears only keys pressed while the focus is within the area.
  const followKeys = (event: KeyboardEvent): void => {
    const command = paneShortcut(event, isMac);
    if (command === null) return;
    const { focusedLeafId } = props.layout;
    if (command === 'close') {
      event.preventDefault();
      panes.closePane(focusedLeafId);
      // Reads the layout again, since `focusedLeafId` above still names the pane that was just
      // closed.
      focusPane(props.layout.focusedLeafId);
      return;
    }
    // Hidden panes are skipped, so the arrows move among the visible sheets. With fewer than two
    // of them the answer is null, and the key keeps its usual effect.
    const next = neighbourLeaf(props.layout, command === 'next' ? 1 : -1, hidden());
    if (next === null) return;
    event.preventDefault();
    focusPane(next);
  };

  /** A chat that is open already trades places with another one; a new one can also stand beside it. */
  const placeUnder = ({ clientX, clientY }: DragEvent, agentId: string): DropPlace | null => {
    const { left, top } = stage.getBoundingClientRect();
    const [x, y] = [clientX - left, clientY - top];
    // The right and bottom edges are exclusive, and the 8 pixels between two sheets belong to no
    // pane: a drop there has no place.
    const pane = placed().panes.find((box) => x >= box.x && x < box.x + box.width && y >= box.y && y < box.y + box.height);
    const shown = leafOfAgent(props.layout, agentId);
    // A chat cannot be dropped on its own pane.
    if (!pane || pane.id === shown?.id) return null;
    const isBeside = !shown && edgeAllowed(props.layout);
    // `zoneAt` counts from the corner of the pane. For a pane of 400 by 400 that starts at 408, a
    // pointer at 418 and halfway down is 10 deep, which is "left".
    return { paneId: pane.id, zone: isBeside ? zoneAt(pane, { x: x - pane.x, y: y - pane.y }) : 'center' };
  };
  const dragOver = (event: DragEvent): void => {
    const agent = agentOf(carriedChat(event.dataTransfer));
    const place = agent ? placeUnder(event, agent.id) : null;
    // This event repeats while the pointer rests. Keeping the old object within the same zone
    // spares the preview from being computed each time.
    setDropPlace((shown) => (shown?.paneId === place?.paneId && shown?.zone === place?.zone ? shown : place));
    // The browser only allows a drop where this event was cancelled.
    if (place) event.preventDefault();
  };
  const drop = (event: DragEvent): void => {
    // Taken before the signal is cleared below, so the chat lands where the preview last showed
    // it.
    const place = dropPlace();
    const agent = agentOf(carriedChat(event.dataTransfer));
    setDropPlace(null);
    if (!place || !agent) return;
    event.preventDefault();
    const shown = leafOfAgent(props.layout, agent.id);
    // After the swap the agent stands in the target pane, so `dropOn` finds it there and only
    // moves the focus to it. In the other order the focus would go to its old pane and stay there
    // with the other chat.
    if (shown) panes.swapPanes(shown.id, place.paneId);
    panes.dropOn(place.paneId, place.zone, agent.id);
  };
  // Half of the pane for an edge, all of it for the center. Null too when the pane has gone from
  // view during the drag.
  const preview = createMemo(() => {
    const place = dropPlace();
    const pane = placed().panes.find(({ id }) => id === place?.paneId);
    return place && pane ? zoneRect(pane, place.zone) : null;
  });

  return (
    <main
      ref={area}
      class="split-area"
      onKeyDown={followKeys}
      onDragOver={dragOver}
      onDragLeave={({ relatedTarget }) => area.contains(relatedTarget as Node | null) || setDropPlace(null)}
      onDrop={drop}
    >
      <Show when={hiddenIds().length > 0}>
        <nav class="split-tabs" aria-label={t('conversation.split.tabs')}>
          <For each={hiddenIds()}>
            {(paneId) => {
              // A function, because the tab belongs to the pane: a swap can put another agent into
              // it while it is hidden.
              const agent = () => agentOf(leafById(props.layout, paneId)?.agentId);
              return (
                <Button variant="ghost" size="sm" class="split-tab" onClick={() => focusPane(paneId)}>
                  <Show when={agent()}>
                    {(shown) => (
                      <>
                        <AgentAvatar agent={shown()} class="split-tab-avatar" />
                        <span>{shown().name}</span>
                        <Show when={unreadReplies[shown().id]}>
                          {(count) => (
                            <span
                              class="split-tab-unread"
                              role="img"
                              aria-label={t('sidebar.state.unread', { count: count() })}
                            />
                          )}
                        </Show>
                      </>
                    )}
                  </Show>
                </Button>
              );
            }}
          </For>
        </nav>
      </Show>
      <div ref={stage} class="split-stage">
        <For each={paneIds()}>
          {(paneId) => <Pane id={paneId} layout={props.layout} box={placed().panes.find(({ id }) => id === paneId)} />}
        </For>
        <For each={dividerIds()}>
          {(dividerId) => (
            <Show when={placed().dividers.find(({ id }) => id === dividerId)}>
              {(place) => <SplitDivider place={place()} onRatio={(ratio) => panes.resizeSplit(dividerId, ratio)} />}
            </Show>
          )}
        </For>
        <Show when={preview()}>
          {(box) => (
            <div
              class="split-drop-preview"
              style={{ translate: `${box().x}px ${box().y}px`, width: `${box().width}px`, height: `${box().height}px` }}
            />
          )}
        </Show>
      </div>
    </main>
  );
};
