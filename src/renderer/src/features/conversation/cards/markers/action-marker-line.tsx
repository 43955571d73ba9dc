/*
 * Draws a marker as one line of the chat: icon, words, the thing it is about, the time, and a
 * chevron when there is more to see. ActionMarkerLine works out the words and the chevron, and
 * Target chooses by kind what the line names. Openness has two owners: the line's own signal for
 * the messages of a group and the states of a run, and the parent, through the expanded flag and
 * onToggle, for what stands in the chat below. A group draws its messages with ActionMarkerLine
 * again and reports their presses through onOpenMember.
 */
import { ChevronDownIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, For, Match, Show, Switch } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import type { ActionMarker, AgentMessageMarker, RoutineRunMarker } from '../../model/action-marker.ts';
import { formatMessageTime } from '../../model/message-projection.ts';
import './action-marker.css';
import { markerIcon, routineHistoryIcon } from './marker-icons.ts';
import { ActionTarget, AgentButton, AgentFaceMark, type MarkedAgent } from './marker-targets.tsx';
import {
  connectorPlatformName,
  connectorSendReason,
  counterpartIds,
  counterpartName,
  formatRangeEnd,
  markerAccessibleLabel,
  markerLabel,
  routineHistoryLabel,
} from './marker-words.ts';

export interface ActionMarkerLineProps {
  readonly marker: ActionMarker;
  /** What the host wrote, for marks that are only a line of text. */
  readonly body: string;
  /**
   * The agents that can be named; a single id that is not among them shows as unavailable.
   */
  readonly agents: readonly MarkedAgent[];
  /**
   * Without it, agents are plain text, not buttons.
   */
  readonly onSelectAgent?: ((agentId: string) => void) | undefined;
  /**
   * Without it, the name of a site is plain text.
   */
  readonly onOpenSite?: ((address: string) => void) | undefined;
  /** Opens or closes what stands under the line. */
  readonly onToggle?: (() => void) | undefined;
  /** Opens one message of a group, by the id of the exchange. */
  readonly onOpenMember?: ((messageId: string) => void) | undefined;
}

/**
 * Limits the faces only; counterpartName still gets the full marker and list of agents.
 */
const SHOWN_FACES = 3;

/** The agents of a message: one is named, several are counted. */
const Counterparts = (props: { marker: AgentMessageMarker } & Pick<ActionMarkerLineProps, 'agents' | 'onSelectAgent'>) => {
  const { t } = useText();
  const ids = () => counterpartIds(props.marker);
  // Agents that are gone drop out here, so this can be shorter than ids. The choice below
  // therefore counts ids: a single id without an agent still goes to AgentButton, which gets
  // undefined and falls back to the id.
  const present = () => props.agents.filter(({ id }) => ids().includes(id));
  return (
    <Show
      when={ids().length === 1}
      fallback={
        <ActionTarget
          name={counterpartName(props.marker, props.agents, t)}
          icon={<For each={present().slice(0, SHOWN_FACES)}>{(agent) => <AgentFaceMark agent={agent} />}</For>}
        />
      }
    >
      <AgentButton agent={present()[0]} fallbackId={ids()[0]!} onSelectAgent={props.onSelectAgent} />
    </Show>
  );
};

/** The earlier states of a run, oldest first. */
const RoutineRunHistory = (props: { transitions: NonNullable<RoutineRunMarker['previousTransitions']> }) => {
  const { t } = useText();
  // Each label is also given the state before it. The first has none, since index -1 reads as
  // undefined.
  return (
    <ul class="chat-action-history" aria-label={t('chat.marker.earlierStates')}>
      <For each={props.transitions}>
        {({ status, timestamp }, index) => (
          <li data-status={status}>
            <Dynamic component={routineHistoryIcon(status)} size="xs" />
            {routineHistoryLabel(status, props.transitions[index() - 1]?.status, t)}
            <time dateTime={timestamp}>{formatMessageTime(timestamp)}</time>
          </li>
        )}
      </For>
    </ul>
  );
};

/**
 * A kind without a Match, such as 'model-switch' or 'agent-message-group', draws nothing here, and
 * its line is words alone.
 */
const Target = (props: ActionMarkerLineProps) => {
  const { t } = useText();
  // Gives the marker, narrowed to the listed kinds, or undefined, which makes the Match fail. The
  // child then gets an accessor of the narrowed type and needs no cast.
  const as = <Kind extends ActionMarker['kind']>(...kinds: Kind[]) =>
    (kinds as string[]).includes(props.marker.kind) ? (props.marker as Extract<ActionMarker, { kind: Kind }>) : undefined;
  return (
    <Switch>
      <Match when={as('agent-message')}>
        {(marker) => <Counterparts marker={marker()} agents={props.agents} onSelectAgent={props.onSelectAgent} />}
      </Match>
      <Match when={as('channel-routing')}>
        {(marker) => (
          <AgentButton
            agent={props.agents.find(({ id }) => id === marker().agentId)}
            fallbackId={marker().agentId}
            onSelectAgent={props.onSelectAgent}
          />
        )}
      </Match>
      <Match when={as('routine', 'routine-run', 'routine-run-group')}>
        {(marker) => <ActionTarget name={marker().routineName} />}
      </Match>
      <Match when={as('skill-lifecycle', 'skill-lifecycle-group')}>
        {(marker) => <ActionTarget name={marker().skillName} />}
      </Match>
      <Match when={as('marketplace-suggestion')}>{(marker) => <ActionTarget name={marker().name} />}</Match>
      <Match when={as('hosted-site')}>
        {(marker) => {
          const name = (): string => marker().hostname ?? marker().title;
          // Null for a deletion, even a succeeded one, and for any status but 'succeeded'. With
          // null no onOpen is passed, so ActionTarget draws text instead of a button.
          const address = (): string | null =>
            marker().status === 'succeeded' && marker().action !== 'delete' ? marker().url : null;
          return (
            <ActionTarget
              name={name()}
              actionLabel={t('chat.marker.openSite', { name: name() })}
              onOpen={props.onOpenSite && address() !== null ? () => props.onOpenSite?.(address()!) : undefined}
            />
          );
        }}
      </Match>
      <Match when={as('connector-send')}>
        {(marker) => (
          <span>
            {/* Never what was sent. */}
            <ActionTarget name={`${connectorPlatformName(marker().platform)} ${marker().destinationId}`} />
            <Show when={marker().delivery === 'not_sent'}> · {connectorSendReason(marker(), t)}</Show>
            <Show when={marker().delivery === 'unknown'}> · {t('chat.marker.connectorSend.checkChannel')}</Show>
          </span>
        )}
      </Match>
    </Switch>
  );
};

/** One line for something that an agent did beside talking. */
export const ActionMarkerLine = (props: ActionMarkerLineProps) => {
  const text = useText();
  const { t, format } = text;
  const [isListOpen, setListOpen] = createSignal(false);
  const label = (): string => markerLabel(props.marker, props.body, text);
  // Some kinds have no status; data-status is then left off the element.
  const status = (): string | undefined => ('status' in props.marker ? props.marker.status : undefined);
  const history = () => (props.marker.kind === 'routine-run' ? (props.marker.previousTransitions ?? []) : []);
  // Only these two groups list members. A 'skill-lifecycle-group' gives an empty list, so its line
  // shows a single time.
  const members = () => {
    const { marker } = props;
    if (marker.kind === 'agent-message-group') return marker.messages;
    if (marker.kind === 'routine-run-group') return marker.runs;
    return [];
  };
  // The marker's own timestamp is the end of a group, and its first member gives the start. The
  // formatted texts are compared, not the moments: a group that reads 10:02 at both ends shows
  // 10:02 once, while one from 10:02 to 10:15 shows both with a dash.
  const time = (): string => {
    const { timestamp } = props.marker;
    const start = members()[0]?.marker.timestamp;
    if (start === undefined) return formatMessageTime(timestamp, format);
    const [from, to] = [formatMessageTime(start, format), formatRangeEnd(start, timestamp, t, format)];
    return from === to ? to : `${from} – ${to}`;
  };

  // Undefined rather than an empty list for other kinds, because the Show that draws the members
  // would take an empty array as true.
  const messages = () => (props.marker.kind === 'agent-message-group' ? props.marker.messages : undefined);
  /** What the chevron does. Undefined when there is nothing more to see. */
  const opening = (): { readonly isOpen: boolean; readonly label: string; readonly toggle: () => void } | undefined => {
    const { marker, onToggle } = props;
    // The messages of a group and the states of a run stand here; everything else stands in the chat below.
    const own = { isOpen: isListOpen(), toggle: () => setListOpen((isOpen) => !isOpen) };
    // Needs both an expanded flag on the marker and a parent that can toggle it; if either is
    // missing, an agent message has no chevron.
    const below =
      'expanded' in marker && marker.expanded !== undefined && onToggle
        ? { isOpen: marker.expanded, toggle: onToggle }
        : undefined;
    if (marker.kind === 'agent-message-group') {
      return { ...own, label: t(own.isOpen ? 'chat.marker.hideMessages' : 'chat.marker.showMessages') };
    }
    // The key is put together from state and direction: a closed incoming message reads
    // chat.marker.showMessageFrom, an open outgoing one chat.marker.hideMessageTo.
    if (marker.kind === 'agent-message') {
      const name = counterpartName(marker, props.agents, t);
      const end = marker.direction === 'incoming' ? 'From' : 'To';
      return below && { ...below, label: t(`chat.marker.${below.isOpen ? 'hide' : 'show'}Message${end}`, { name }) };
    }
    // The parent's state goes before the line's own. When both exist, one press moves both, since
    // the history list also follows opening().isOpen. An empty history offers nothing to open.
    const shown = below ?? (history().length > 0 ? own : undefined);
    // The label needs a routine's name, so the kinds that reach this point without one get no
    // chevron.
    if (!shown || !('routineName' in marker)) return undefined;
    const label = t(shown.isOpen ? 'chat.marker.hideHistory' : 'chat.marker.showHistory', { name: marker.routineName });
    return { ...shown, label };
  };

  // The sound attributes name the change that a press will bring: data-sound-open stands while the
  // line is closed. A member line takes its openness from its own marker and sends its messageId
  // up, so the group's signal decides only whether the members are drawn.
  return (
    <div class="chat-action" data-status={status()}>
      <div class="chat-action-line" role="note" aria-label={markerAccessibleLabel(props.marker, label(), props.agents, t)}>
        <Dynamic component={markerIcon(props.marker)} size="sm" class="chat-action-icon" />
        <span class="chat-action-words">
          {label()} <Target {...props} />
        </span>
        <time dateTime={props.marker.timestamp}>{time()}</time>
        <Show when={opening()}>
          {(control) => (
            <IconButton
              size="icon-xs"
              class="chat-action-toggle"
              label={control().label}
              aria-expanded={control().isOpen}
              data-sound-open={control().isOpen ? undefined : ''}
              data-sound-close={control().isOpen ? '' : undefined}
              onClick={() => control().toggle()}
            >
              <ChevronDownIcon />
            </IconButton>
          )}
        </Show>
      </div>
      <Show when={opening()?.isOpen && history().length > 0}>
        <RoutineRunHistory transitions={history()} />
      </Show>
      <Show when={opening()?.isOpen && messages()}>
        {(group) => (
          <div class="chat-action-members">
            <For each={group()}>
              {({ marker }) => (
                <ActionMarkerLine
                  marker={marker}
                  body=""
                  agents={props.agents}
                  onSelectAgent={props.onSelectAgent}
                  onToggle={() => props.onOpenMember?.(marker.messageId)}
                />
              )}
            </For>
          </div>
        )}
      </Show>
    </div>
  );
};
