import { type Accessor, createMemo, createSignal } from 'solid-js';
import type { PendingSend } from '../../../composer/outgoing/pending-send.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { createStored, plainRecord, updateStored } from '../../model/stored-record.ts';
import { groupAgentMessageMarkers, groupSkillEventMarkers, markOpenAgentMessages, memberIds } from './marker-groups.ts';
import { type KeyedRow, pendingRow, placePendingMessages, rememberPendingRowKeys, type SentRowKeys } from './pending-rows.ts';
import {
  expandRoutineRunGroups,
  groupRoutineRunMarkers,
  type OpenRuns,
  placeRoutineRunTurns,
  routineRunTurnMessages,
  runGroupKey,
  runKey,
  summarizeRoutineRunMessages,
} from './routine-runs.ts';

export interface TimelineInput {
  /** Every row of the chat, also those that are not drawn. */
  readonly messages: Accessor<readonly AgentMessage[]>;
  readonly isDrawn: (row: AgentMessage) => boolean;
  readonly firstUnreadId: Accessor<string | undefined>;
  /** Messages on their way; none while the rows stand around an older message. */
  readonly sends: Accessor<readonly PendingSend[]>;
}

const isSameList = (one: readonly AgentMessage[], other: readonly AgentMessage[]): boolean =>
  one.length === other.length && one.every((row, index) => row === other[index]);

/** The rows as the reader sees them: marks joined, runs of routines folded, messages on their way in their places. */
export const createTimelineRows = ({ messages, isDrawn, firstUnreadId, sends }: TimelineInput) => {
  const [openRuns, setOpenRuns] = createSignal<OpenRuns>(new Map());
  const [openMessages, setOpenMessages] = createSignal<ReadonlySet<string>>(new Set());

  const grouped = createMemo((): readonly AgentMessage[] => {
    const drawn = messages().filter(isDrawn);
    if (!drawn.some((row) => plainRecord(row).actionMarker)) return drawn;
    const unreadId = firstUnreadId();
    const runMessages = routineRunTurnMessages(messages(), drawn);
    const placed = placeRoutineRunTurns(summarizeRoutineRunMessages(drawn), runMessages, openRuns());
    const runs = expandRoutineRunGroups(groupRoutineRunMarkers(placed, unreadId), placed, runMessages, openRuns());
    return groupSkillEventMarkers(groupAgentMessageMarkers(markOpenAgentMessages(runs, openMessages()), unreadId), unreadId);
  });

  let sentKeys: SentRowKeys = new Map();
  let shownKeys: readonly string[] = [];
  /** The rows that are made here, by key. A mark that becomes a group, or a message that its host has now, stays the same row. */
  let made = new Map<string, AgentMessage>();
  const keys = new WeakMap<AgentMessage, string>();
  const rows = createMemo<readonly AgentMessage[]>(
    () => {
      const pending = sends().map(pendingRow);
      const transcript = grouped();
      sentKeys = rememberPendingRowKeys(sentKeys, sends(), transcript);
      const keyed = (row: AgentMessage): KeyedRow => {
        const { id } = plainRecord(row);
        return { key: sentKeys.get(id) ?? id, row };
      };
      const placed = placePendingMessages(transcript.map(keyed), pending.map(keyed), shownKeys);
      shownKeys = placed.map(({ key }) => key);
      const before = made;
      made = new Map();
      return placed.map(({ key, row }) => {
        const plain = plainRecord(row);
        if (plain !== row && plain.id === key && !plain.actionMarker) return row;
        const known = before.get(key);
        const own = known ?? createStored(plain);
        if (known) updateStored(known, plain);
        made.set(key, own);
        keys.set(own, key);
        return own;
      });
    },
    [],
    { equals: isSameList },
  );

  const rowKey = (row: AgentMessage): string => keys.get(row) ?? plainRecord(row).id;
  const places = createMemo(() => new Map(rows().map((row, index) => [rowKey(row), index])));
  const keyOfMessage = createMemo(
    () => new Map(rows().flatMap((row) => memberIds(plainRecord(row)).map((id) => [id, rowKey(row)] as const))),
  );
  const toggleText = (messageId: string): void =>
    void setOpenMessages((open) => {
      const others = new Set(open);
      if (!others.delete(messageId)) others.add(messageId);
      return others;
    });

  return {
    rows,
    rowKey,
    /** The key of the row that shows a message, or stands for it. */
    keyOf: (messageId: string): string | undefined => keyOfMessage().get(messageId),
    /** Counted from the first row. */
    placeOf: (key: string): number => places().get(key) ?? -1,
    /** The row above. */
    above: (row: AgentMessage): AgentMessage | undefined => rows()[(places().get(rowKey(row)) ?? 0) - 1],

    /** Opens or closes what stands under a mark: the messages of a run, the runs of a group, the text of a message. */
    toggleMarker: (row: AgentMessage): void => {
      const { id, actionMarker: marker } = plainRecord(row);
      if (marker?.kind === 'agent-message') toggleText(marker.messageId);
      if (marker?.kind !== 'routine-run' && marker?.kind !== 'routine-run-group') return;
      const key = marker.kind === 'routine-run' ? runKey(marker.runId) : runGroupKey(id);
      setOpenRuns((open) => new Map(open).set(key, !marker.expanded));
    },
    /** The text of a message between agents, by the id of the exchange. It leaves its group while it is open. */
    toggleText,
    /** Opens the run of a routine under which a message is hidden. */
    uncover: (messageId: string): void => {
      if (keyOfMessage().has(messageId)) return;
      const hidden = routineRunTurnMessages(messages(), messages().filter(isDrawn));
      const [runId] = [...hidden].find(([, own]) => own.some((row) => plainRecord(row).id === messageId)) ?? [];
      if (runId !== undefined) setOpenRuns((open) => new Map(open).set(runKey(runId), true));
    },
  };
};
export type TimelineRows = ReturnType<typeof createTimelineRows>;
