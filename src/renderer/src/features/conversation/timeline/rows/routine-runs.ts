/**
 * A routine that runs every few minutes must not bury the chat. The host tells each state of a run, and what the agent says in it
 * follows like any answer. Here each run becomes one row with its messages under it, and runs that ended well join into one.
 */
import type { RoutineRunMarker } from '../../model/action-marker.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { plainRecord } from '../../model/stored-record.ts';
import { joinMarkers } from './marker-groups.ts';

/** What the reader has opened or closed, by key. */
export type OpenRuns = ReadonlyMap<string, boolean>;
export const runKey = (runId: string): string => `run:${runId}`;
export const runGroupKey = (rowId: string): string => `group:${rowId}`;

/** By run: the messages of its turn that are drawn, oldest first. */
type RunMessages = ReadonlyMap<string, readonly AgentMessage[]>;
type Rows = readonly AgentMessage[];

const runMarkerOf = (row: AgentMessage): RoutineRunMarker | null => {
  const { actionMarker: marker } = plainRecord(row);
  return marker?.kind === 'routine-run' ? marker : null;
};

/** One row for each run, where its last state stands. It also stands for the message with which the routine began the run. */
export const summarizeRoutineRunMessages = (rows: Rows): Rows => {
  const runs = new Map<string, RoutineRunMarker[]>();
  for (const row of rows) {
    const marker = runMarkerOf(row);
    if (marker) runs.set(marker.runId, [...(runs.get(marker.runId) ?? []), marker]);
  }
  return rows.flatMap((row) => {
    const marker = runMarkerOf(row);
    if (runs.has(plainRecord(row).routine?.runId ?? '')) return [];
    const earlier = marker ? runs.get(marker.runId)!.slice(0, -1) : [];
    if (!marker || earlier.length === 0) return [row];
    if (earlier.includes(marker)) return [];
    const previousTransitions = earlier.map(({ status, timestamp }) => ({ status, timestamp }));
    return [{ ...plainRecord(row), actionMarker: { ...marker, previousTransitions } }];
  });
};

/** A turn in which a person or a teammate takes part belongs to the chat, not to a run. */
export const routineRunTurnMessages = (messages: Rows, drawn: Rows): RunMessages => {
  const runOfTurn = new Map<string, string | null>();
  for (const message of messages) {
    const { turnId, routine, author, senderMember, exchange } = plainRecord(message);
    if (turnId === undefined) continue;
    const known = runOfTurn.get(turnId);
    if (author === 'you' || senderMember || exchange?.direction === 'incoming') runOfTurn.set(turnId, null);
    else if (routine) runOfTurn.set(turnId, known === undefined || known === routine.runId ? routine.runId : null);
  }
  const result = new Map<string, AgentMessage[]>();
  for (const row of drawn) {
    const { turnId, routine } = plainRecord(row);
    const runId = runOfTurn.get(turnId ?? '');
    if (!runId || routine || runMarkerOf(row)) continue;
    const own = result.get(runId) ?? [];
    own.push(row);
    result.set(runId, own);
  }
  return result;
};

type IsBetween = (anchor: AgentMessage, message: AgentMessage) => boolean;
/** Whether something of another turn was shown between the two: then moving the message up would put it above what was read. */
export const anotherTurnBetween = (rows: Rows): IsBetween => {
  const timed = rows
    .flatMap((row) => {
      const { turnId, createdAt } = plainRecord(row);
      return turnId === undefined ? [] : [{ turnId, at: Date.parse(createdAt) }];
    })
    .filter(({ at }) => Number.isFinite(at))
    .sort((one, other) => one.at - other.at);
  /** For each place the next one with another turn. */
  const changes = new Array<number>(timed.length);
  for (let place = timed.length - 1; place >= 0; place -= 1) {
    changes[place] = timed[place]!.turnId === timed[place + 1]?.turnId ? changes[place + 1]! : place + 1;
  }
  const firstAfter = (at: number): number => {
    let [low, high] = [0, timed.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (timed[middle]!.at > at) high = middle;
      else low = middle + 1;
    }
    return low;
  };
  return (anchor, message) => {
    const { turnId, createdAt } = plainRecord(message);
    const times = [Date.parse(plainRecord(anchor).createdAt), Date.parse(createdAt)];
    if (turnId === undefined || times.some(Number.isNaN)) return false;
    const [start, end] = [Math.min(...times), Math.max(...times)];
    const first = firstAfter(start);
    const other = timed[first]?.turnId === turnId ? changes[first]! : first;
    return (timed[other]?.at ?? end) < end;
  };
};

/** The messages that stand under the row of their run. */
const messagesUnder = (row: AgentMessage, messages: RunMessages, isBetween: IsBetween): Rows =>
  (messages.get(runMarkerOf(row)?.runId ?? '') ?? []).filter((message) => !isBetween(row, message));

const startsOpen = ({ status }: RoutineRunMarker, messages: Rows): boolean =>
  status === 'running' ||
  status === 'needs-attention' ||
  messages.some((message) => plainRecord(message).itemType !== 'routine_quiet_answer');

export const placeRoutineRunTurns = (rows: Rows, messages: RunMessages, open: OpenRuns): Rows => {
  if (messages.size === 0) return rows;
  const isBetween = anotherTurnBetween(rows);
  const placed = new Map<AgentMessage, Rows>();
  for (const row of rows) if (runMarkerOf(row)) placed.set(row, messagesUnder(row, messages, isBetween));
  const moved = new Set([...placed.values()].flat());
  return rows.flatMap((row) => {
    const marker = runMarkerOf(row);
    const own = placed.get(row) ?? [];
    if (!marker || own.length === 0) return moved.has(row) ? [] : [row];
    const expanded = open.get(runKey(marker.runId)) ?? startsOpen(marker, own);
    return [{ ...plainRecord(row), actionMarker: { ...marker, expanded } }, ...(expanded ? own : [])];
  });
};

/** Runs that ended well and are closed. */
export const groupRoutineRunMarkers = (rows: Rows, firstUnreadId: string | undefined): Rows =>
  joinMarkers<RoutineRunMarker>(rows, firstUnreadId, {
    markerOf: (row) => {
      const marker = runMarkerOf(row);
      return marker?.status === 'succeeded' && !marker.expanded ? marker : null;
    },
    belongTogether: (one, other) => one.routineId === other.routineId,
    join: (runs, { routineId, routineName, timestamp }) => ({
      kind: 'routine-run-group',
      routineId,
      routineName,
      runs,
      timestamp,
    }),
  });

/** Under an open group stand its runs, each with its messages. `placed`: the rows before they were joined. */
export const expandRoutineRunGroups = (rows: Rows, placed: Rows, messages: RunMessages, open: OpenRuns): Rows => {
  if (!rows.some((row) => plainRecord(row).actionMarker?.kind === 'routine-run-group')) return rows;
  const rowOf = new Map(placed.map((row) => [plainRecord(row).id, row]));
  const isBetween = anotherTurnBetween(placed);
  return rows.flatMap((row) => {
    const plain = plainRecord(row);
    const { id, actionMarker: marker } = plain;
    if (marker?.kind !== 'routine-run-group') return [row];
    const expanded = open.get(runGroupKey(id)) ?? false;
    const group = { ...plain, actionMarker: { ...marker, expanded } };
    if (!expanded) return [group];
    const runs = marker.runs.flatMap((run): Rows => {
      const own = rowOf.get(run.id);
      if (!own) return [];
      const { expanded: _expanded, ...shown } = run.marker;
      // The group has the id of its first run.
      return [{ ...plainRecord(own), id: `run:${run.id}`, actionMarker: shown }, ...messagesUnder(own, messages, isBetween)];
    });
    return [group, ...runs];
  });
};
