/*
 * Draws a chat as a row of the sidebar, with one button that selects it and another that opens its
 * menu. The words for its state and unread count come from one helper, which feeds both the
 * accessible name and the tooltip. Whether the row is active, new or the tab stop is asked of the
 * shared list context, so the row itself keeps nothing but a reference to its name element, which
 * it measures.
 */
import { sidebarAgentStateLabel, sidebarMessageTime } from '@tevu/ui/features/agent-state/agent-state.ts';
import { BellOffIcon, EllipsisIcon } from '@tevu/ui/icon.tsx';
import { addLabelTooltip } from '@tevu/ui/label-tooltip.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, Show } from 'solid-js';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import { useLayout } from '../workspace/layout-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { isMovable } from './chat-groups.ts';
import './chat-row.css';
import { openRowMenu } from './row-menu.ts';
import { useSidebarNav } from './sidebar-nav-context.tsx';
import { today } from './today.ts';
import { WaitDetails } from './wait-details.tsx';

/**
 * The highest count written out: 99 shows as 99, and 100 as 99+. A count of 0 shows nothing at
 * all.
 */
const UNREAD_SHOWN = 99;

/** How many answers the person has not seen. */
export const UnreadCount = (props: { readonly count: number | undefined }) => (
  <Show when={props.count}>
    {(count) => (
      <span class="sidebar-unread" aria-hidden="true">
        {count() > UNREAD_SHOWN ? `${UNREAD_SHOWN}+` : count()}
      </span>
    )}
  </Show>
);

/** What is said of a chat in one place, for its row and its tile. */
export const createChatWords = (chat: ListedChat) => {
  const text = useText();
  // State and count are read at each call and not when the helper is created, so the words follow
  // the chat. With neither of them the result is an empty string, which callers filter out.
  return (): string => {
    const { state, unread } = chat;
    return [
      state && sidebarAgentStateLabel(state, text),
      // Its own state says it already, when there is nothing more urgent.
      state?.kind !== 'unread' && unread ? text.t('sidebar.state.unread', { count: unread }) : null,
    ]
      .filter(Boolean)
      .join(', ');
  };
};

/** One chat in the sidebar. */
export const SidebarChatRow = (props: { readonly chat: ListedChat }) => {
  const { t, format } = useText();
  // Solid runs this body once, so a row belongs to one chat object for as long as it exists.
  // Changes have to arrive through the properties of that object.
  const { chat } = props;
  const { leftPanelCompact } = useLayout();
  const { selectChat } = useNavigation();
  const list = useSidebarNav();
  const stateLabel = createChatWords(chat);
  // Set by the ref in the markup. In the wide layout hint measures it, so the element has to exist
  // by then.
  let name!: HTMLSpanElement;

  /** What the row itself cannot show. */
  const hint = (): JSX.Element => {
    const { state } = chat;
    // A wait comes before the plain name, except in the active chat. The name goes along only when
    // the panel is compact.
    if (state?.kind === 'waiting' && !list.isActive(chat.id))
      return <WaitDetails wait={state} name={leftPanelCompact() ? chat.name : undefined} />;
    // The scroll width exceeds the client width when the name is cut off. A name that fits in the
    // wide layout needs no tooltip, hence the null below.
    if (leftPanelCompact() || name.scrollWidth > name.clientWidth) return [chat.name, stateLabel()].filter(Boolean).join(' · ');
    return null;
  };
  const attach = (row: HTMLButtonElement): void =>
    addLabelTooltip(row, {
      placement: 'right',
      get content() {
        // Behind a getter, so that the layout and the width count as they are when the tooltip
        // asks, not as they were when it was attached.
        return hint();
      },
      get disabled() {
        return hint() === null || list.openMenu() !== null;
      },
    });
  // Empty parts drop out together with their separators: name Ada, title Editor and state Working
  // give "Ada, Editor. Working", and the name alone gives "Ada".
  const accessibleName = (): string =>
    [[chat.name, chat.title].filter(Boolean).join(', '), stateLabel()].filter(Boolean).join('. ');

  // The menu button stands beside the main one because HTML allows no button inside a button.
  return (
    <li class="sidebar-row" data-chat-id={chat.id} draggable={isMovable(chat)}>
      <button
        ref={attach}
        type="button"
        class="agent-row"
        classList={{ 'agent-row-active': list.isActive(chat.id), 'agent-row-new': list.isNew(chat.id) }}
        data-item={chat.id}
        data-sound-navigate=""
        aria-label={accessibleName()}
        aria-pressed={list.isActive(chat.id)}
        aria-keyshortcuts="Shift+F10 Alt+ArrowUp Alt+ArrowDown"
        tabIndex={list.isTabStop(chat.id) ? 0 : -1}
        onClick={() => selectChat(chat)}
      >
        {chat.face()}
        <span ref={name} class="agent-row-name">
          {chat.name}
        </span>
      </button>
      {/* The name of the button tells all of this */}
      <time class="agent-row-time" dateTime={chat.at ?? undefined} aria-hidden="true">
        {sidebarMessageTime(chat.at, format, today())}
      </time>
      <span class="agent-row-below" aria-hidden="true">
        <span class="agent-row-line" data-state={chat.state?.kind}>
          {chat.line()}
        </span>
        <span class="agent-row-signs">
          <Show when={chat.isMuted}>
            <BellOffIcon size="xs" />
          </Show>
          <UnreadCount count={chat.unread} />
        </span>
      </span>
      {/* For the pointer: the keyboard has the menu key */}
      <button
        type="button"
        class="agent-row-more"
        tabIndex={-1}
        aria-label={t('sidebar.agentMenu.label', { name: chat.name })}
        onClick={(event) => openRowMenu(event.currentTarget)}
      >
        <EllipsisIcon />
      </button>
    </li>
  );
};
