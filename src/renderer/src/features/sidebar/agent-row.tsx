/*
 * Draws an agent's chat as a sidebar row: avatar, name, time of the last answer, a line about its
 * state, and signs for muted and unread. createChatWords derives the state, the unread count and
 * their spoken label, which the row uses for its accessible name and its tooltip. The sidebar
 * navigation context decides which row is active, new or the tab stop, while clicks go to
 * selectAgent or open the row menu. The tooltip appears only when it adds something to what the
 * row shows.
 */
import { SidebarWaitIcon } from '@tevu/ui/features/agent-state/agent-indicator.tsx';
import {
  localizedWaitDetail,
  type SidebarAgentState,
  sidebarAgentStateLabel,
  sidebarMessageTime,
} from '@tevu/ui/features/agent-state/agent-state.ts';
import { AgentStateAvatar } from '@tevu/ui/features/agent-state/agent-state-avatar.tsx';
import { BellOffIcon, EllipsisIcon } from '@tevu/ui/icon.tsx';
import { addLabelTooltip } from '@tevu/ui/label-tooltip.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createMemo, type JSX, Match, Show, Switch } from 'solid-js';
import { useConversation } from '../conversation/conversation-context.tsx';
import type { AgentProfile } from '../conversation/model/agent-profile.ts';
import { useTurns } from '../conversation/turns-context.tsx';
import { useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { useLayout } from '../workspace/layout-context.tsx';
import { useNavigation } from '../workspace/navigation-context.tsx';
import { useAgentStates } from './agent-states-context.tsx';
import { useSidebarNav } from './sidebar-nav-context.tsx';
import './agent-row.css';
import { openRowMenu } from './row-menu.ts';
import { today } from './today.ts';
import { WaitDetails } from './wait-details.tsx';

/**
 * The highest count written out: 99 shows as 99, and 100 shows as 99+. A count of zero or
 * undefined draws no badge at all.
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
export const createChatWords = (agent: AgentProfile) => {
  const text = useText();
  const { agentState } = useAgentStates();
  const { unreadReplies } = useConversation();
  // One memo serves all readers of the state, so the label, the avatar and the line do not each
  // look it up again.
  const state = createMemo(() => agentState(agent.id));
  const unread = (): number | undefined => unreadReplies[agent.id];
  // Joins the state and the unread count. An agent at work with 3 unread answers gets the label of
  // its work, a comma and the unread text for 3. One whose state is 'unread' gets the state label
  // alone, and one with neither gets an empty string.
  const stateLabel = (): string => {
    const current = state();
    const count = unread();
    return [
      current && sidebarAgentStateLabel(current, text),
      // Its own state says it already, when there is nothing more urgent.
      current?.kind !== 'unread' && count ? text.t('sidebar.state.unread', { count }) : null,
    ]
      .filter(Boolean)
      .join(', ');
  };
  return { state, unread, stateLabel };
};

/** Under the name: what the agent needs, does or waits for, else what was said last. */
const ChatLine = (props: { readonly agent: AgentProfile; readonly state: SidebarAgentState | null }) => {
  const text = useText();
  const { turnProgress } = useTurns();
  const { errorsOf } = useUiErrors();
  // Read once, when the line is created, and needs an active server at that time.
  const serverId = useServers().activeServerId()!;
  const { latestAnswers } = useAgentStates();
  const preview = (): string => latestAnswers[props.agent.id]?.text ?? props.agent.preview;
  // Null without a state; the matches below that use the label all require one.
  const label = () => props.state && sidebarAgentStateLabel(props.state, text);
  // The last error reported for this agent. The line uses the general label when there is none.
  const failure = (): string | undefined => errorsOf({ serverId, kind: 'agent', id: props.agent.id }).at(-1)?.message;
  return (
    <Switch fallback={preview() || props.agent.title}>
      <Match when={props.state?.kind === 'waiting' && props.state}>
        {(wait) => (
          <>
            <SidebarWaitIcon reason={wait().reason} />
            <span class="sidebar-cut">{wait().detail ? localizedWaitDetail(wait().detail!, text.sourceText) : label()}</span>
          </>
        )}
      </Match>
      <Match when={props.state?.kind === 'working'}>{turnProgress[props.agent.id]?.detail || label()}</Match>
      <Match when={props.state?.kind === 'failed'}>{failure() ?? label()}</Match>
      <Match when={props.state?.kind === 'limited' || props.state?.kind === 'routine'}>{label()}</Match>
    </Switch>
  );
};

interface ChatRowProps {
  readonly agent: AgentProfile;
  /** The person put the agent out of sight. */
  readonly userHidden?: boolean;
}

/** The chat of one agent in the sidebar. */
export const SidebarAgentRow = (props: ChatRowProps) => {
  const text = useText();
  const { t, format } = text;
  // Taken out of the props once, so a row stays with the agent object it was created for. Showing
  // another agent takes another row.
  const { agent } = props;
  const { leftPanelCompact } = useLayout();
  const { selectAgent } = useNavigation();
  const list = useSidebarNav();
  const { latestAnswers } = useAgentStates();
  const { state, unread, stateLabel } = createChatWords(agent);
  const answeredAt = (): string | null => latestAnswers[agent.id]?.createdAt ?? null;
  // Set by the ref of the name span below. In the wide layout hint() measures this element, so it
  // must not run before the span exists.
  let name!: HTMLSpanElement;

  /** What the row itself cannot show. */
  const hint = (): JSX.Element => {
    const current = state();
    // The full details of a wait are for chats that are not open. For the active chat the check
    // falls through to the plain name hint. In the compact panel the details also get the agent's
    // name.
    if (current?.kind === 'waiting' && !list.isActive(agent.id))
      return <WaitDetails wait={current} name={leftPanelCompact() ? agent.name : undefined} />;
    // A scrollWidth above the clientWidth means the name is cut off: 150 of text in 120 of room
    // gives a hint, 100 in 120 does not. The compact panel gets one whatever the width. Filtering
    // drops an empty state label, so no separator is left hanging.
    if (leftPanelCompact() || name.scrollWidth > name.clientWidth) return [agent.name, stateLabel()].filter(Boolean).join(' · ');
    return null;
  };
  const attach = (row: HTMLButtonElement): void =>
    addLabelTooltip(row, {
      placement: 'right',
      // A getter, so the hint follows the state, the layout and the measured width at the time it
      // is asked for. A value computed here would be fixed when the tooltip is attached.
      get content() {
        return hint();
      },
      get disabled() {
        // Without a hint there is nothing to show, and while a row menu is open a tooltip would
        // compete with it.
        return hint() === null || list.openMenu() !== null;
      },
    });
  // An agent named Ada with the title Writer and two unread answers reads as "Ada, Writer."
  // followed by the state label. Empty parts are filtered out first, so a missing title or state
  // leaves no stray punctuation.
  const accessibleName = (): string =>
    [[agent.name, agent.title].filter(Boolean).join(', '), stateLabel()].filter(Boolean).join('. ');

  // Tab stops only at the row that isTabStop picks; the others have -1, as does the menu button.
  return (
    <li class="sidebar-row" data-chat-id={agent.id} draggable="true">
      <button
        ref={attach}
        type="button"
        class="agent-row"
        classList={{ 'agent-row-active': list.isActive(agent.id), 'agent-row-new': list.isNew(agent.id) }}
        data-item={agent.id}
        data-sound-navigate=""
        aria-label={accessibleName()}
        aria-pressed={list.isActive(agent.id)}
        aria-keyshortcuts="Shift+F10 Alt+ArrowUp Alt+ArrowDown"
        tabIndex={list.isTabStop(agent.id) ? 0 : -1}
        onClick={() => selectAgent(agent.id)}
      >
        <AgentStateAvatar agent={agent} state={state()} mood={props.userHidden ? 'asleep' : undefined} live />
        <span ref={name} class="agent-row-name">
          {agent.name}
        </span>
      </button>
      {/* The name of the button tells all of this */}
      <time class="agent-row-time" dateTime={answeredAt() ?? undefined} aria-hidden="true">
        {sidebarMessageTime(answeredAt(), format, today())}
      </time>
      <span class="agent-row-below" aria-hidden="true">
        <span class="agent-row-line" data-state={state()?.kind}>
          <ChatLine agent={agent} state={state()} />
        </span>
        <span class="agent-row-signs">
          <Show when={!agent.notifications}>
            <BellOffIcon size="xs" />
          </Show>
          <UnreadCount count={unread()} />
        </span>
      </span>
      {/* For the pointer: the keyboard has the menu key */}
      <button
        type="button"
        class="agent-row-more"
        tabIndex={-1}
        aria-label={t('sidebar.agentMenu.label', { name: agent.name })}
        onClick={(event) => openRowMenu(event.currentTarget)}
      >
        <EllipsisIcon />
      </button>
    </li>
  );
};
