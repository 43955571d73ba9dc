/** Marks in a chat that tell of something else than a message. A program that does not know them would show them as answers. */
import {
  HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX,
  ROUTINE_EVENT_ITEM_TYPE_PREFIX,
  ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX,
  SKILL_EVENT_ITEM_TYPE_PREFIX,
} from '../conversation-event-items.ts';
import { MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX } from '../conversation-item-types.ts';
import type { ConversationPage, ConversationSnapshot } from '../conversation-snapshot.ts';

export interface MarkerExclusions {
  readonly excludeRoutineEvents?: boolean;
  readonly excludeRoutineRunEvents?: boolean;
  readonly excludeHostedSiteEvents?: boolean;
  readonly excludeRoutineQuietAnswers?: boolean;
}

const KINDS: readonly (readonly [itemType: string, capability: string | null])[] = [
  [SKILL_EVENT_ITEM_TYPE_PREFIX, 'routine-event-markers'],
  [ROUTINE_EVENT_ITEM_TYPE_PREFIX, 'routine-event-markers'],
  [MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX, 'routine-event-markers'],
  [ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX, 'routine-run-event-markers'],
  [HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX, 'hosted-site-event-markers'],
  // No member can fold a quiet answer into its run.
  ['routine_quiet_answer', null],
];

export const markerExclusionsFor = (capabilities: ReadonlySet<string>): MarkerExclusions => ({
  excludeRoutineEvents: !capabilities.has('routine-event-markers'),
  excludeRoutineRunEvents: !capabilities.has('routine-run-event-markers'),
  excludeHostedSiteEvents: !capabilities.has('hosted-site-event-markers'),
  excludeRoutineQuietAnswers: true,
});

const isShown = (itemType: string | undefined, capabilities: ReadonlySet<string>): boolean => {
  const kind = KINDS.find(([start]) => itemType?.startsWith(start));
  return kind === undefined || (kind[1] !== null && capabilities.has(kind[1]));
};

/** The chat without the marks that a program cannot show. The read mark goes back to the nearest message that is left. */
export const withShownMarkers = <Chat extends ConversationSnapshot | ConversationPage>(
  chat: Chat,
  capabilities: ReadonlySet<string>,
): Chat => {
  const messages = chat.messages.filter(({ itemType }) => isShown(itemType, capabilities));
  if (messages.length === chat.messages.length) return chat;
  const { readState } = chat as Partial<ConversationPage>;
  const place = chat.messages.findIndex(({ id }) => id === readState?.throughMessageId);
  if (!readState || place < 0) return { ...chat, messages };
  const before = new Set(chat.messages.slice(0, place + 1).map(({ id }) => id));
  const throughMessageId = messages.findLast(({ id }) => before.has(id))?.id ?? null;
  return { ...chat, messages, readState: { ...readState, throughMessageId } };
};
