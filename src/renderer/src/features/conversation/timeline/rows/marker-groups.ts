/** Marks that follow each other and tell of the same thing stand in one row. It keeps the id of the first, so it is drawn once. */
import type { ActionMarker, AgentMessageMarker, SkillMarker } from '../../model/action-marker.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { plainRecord } from '../../model/stored-record.ts';
import { isNewDay } from './time-marks.ts';

interface Member<Marker> {
  readonly id: string;
  readonly marker: Marker;
}

interface Grouping<Marker> {
  /** Null for a row that ends a group. */
  readonly markerOf: (row: AgentMessage) => Marker | null;
  readonly belongTogether: (one: Marker, other: Marker) => boolean;
  /** The mark of at least two. */
  readonly join: (members: readonly Member<Marker>[], last: Marker) => ActionMarker;
}

/** The first unread message and a new day begin a group of their own: something stands above them. */
export const joinMarkers = <Marker>(
  rows: readonly AgentMessage[],
  firstUnreadId: string | undefined,
  { markerOf, belongTogether, join }: Grouping<Marker>,
): readonly AgentMessage[] => {
  const result: AgentMessage[] = [];
  let group: (Member<Marker> & { readonly row: AgentMessage })[] = [];
  const close = (): void => {
    const [first] = group;
    const last = group.at(-1);
    if (!first || !last) return;
    const members = group.map(({ id, marker }) => ({ id, marker }));
    const isGroup = first !== last;
    result.push(isGroup ? { ...plainRecord(first.row), actionMarker: join(members, last.marker) } : first.row);
    group = [];
  };
  for (const row of rows) {
    const plain = plainRecord(row);
    const marker = markerOf(plain);
    if (marker === null) {
      close();
      result.push(row);
      continue;
    }
    const last = group.at(-1);
    const isNext =
      last !== undefined &&
      plain.id !== firstUnreadId &&
      belongTogether(last.marker, marker) &&
      !isNewDay(plainRecord(last.row).createdAt, plain.createdAt);
    if (!isNext) close();
    group.push({ id: plain.id, marker, row });
  }
  close();
  return result;
};

/** What an agent and others wrote to each other. A message whose text is open stays by itself. */
export const groupAgentMessageMarkers = (
  rows: readonly AgentMessage[],
  firstUnreadId: string | undefined,
): readonly AgentMessage[] =>
  joinMarkers<AgentMessageMarker>(rows, firstUnreadId, {
    markerOf: ({ actionMarker }) => (actionMarker?.kind === 'agent-message' && !actionMarker.expanded ? actionMarker : null),
    belongTogether: () => true,
    join: (messages, { timestamp }) => ({ kind: 'agent-message-group', messages, timestamp }),
  });

/** Installing one skill for many agents is one line. */
export const groupSkillEventMarkers = (
  rows: readonly AgentMessage[],
  firstUnreadId: string | undefined,
): readonly AgentMessage[] =>
  joinMarkers<SkillMarker>(rows, firstUnreadId, {
    markerOf: ({ actionMarker }) => (actionMarker?.kind === 'skill-lifecycle' ? actionMarker : null),
    belongTogether: (one, other) => one.action === other.action && one.skillId === other.skillId,
    join: (events, { action, skillId, skillName, timestamp }) => ({
      kind: 'skill-lifecycle-group',
      action,
      skillId,
      skillName,
      events,
      timestamp,
    }),
  });

/** `openIds`: the exchange messages whose text the reader has opened. One without text cannot be opened. */
export const markOpenAgentMessages = (rows: readonly AgentMessage[], openIds: ReadonlySet<string>): readonly AgentMessage[] =>
  rows.map((row) => {
    const plain = plainRecord(row);
    const { actionMarker: marker, body } = plain;
    if (marker?.kind !== 'agent-message' || body.trim() === '') return row;
    return { ...plain, actionMarker: { ...marker, expanded: openIds.has(marker.messageId) } };
  });

/** The messages that a row stands for; its own id is the first of them. */
export const memberIds = ({ id, actionMarker: marker }: AgentMessage): readonly string[] => {
  if (marker?.kind === 'agent-message-group') return marker.messages.map((member) => member.id);
  if (marker?.kind === 'routine-run-group') return marker.runs.map((member) => member.id);
  if (marker?.kind === 'skill-lifecycle-group') return marker.events.map((member) => member.id);
  return [id];
};
