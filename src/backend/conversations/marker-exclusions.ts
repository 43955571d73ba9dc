import {
  HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX,
  ROUTINE_EVENT_ITEM_TYPE_PREFIX,
  ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX,
  SKILL_EVENT_ITEM_TYPE_PREFIX,
} from '@tevu/contracts/conversation-event-items';
import { MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX } from '@tevu/contracts/conversation-item-types';
import type { MarkerExclusions } from '@tevu/contracts/team-protocol/markers';

const LEFT_OUT: Readonly<Record<keyof MarkerExclusions, readonly string[]>> = {
  excludeRoutineEvents: [
    `${SKILL_EVENT_ITEM_TYPE_PREFIX}*`,
    `${ROUTINE_EVENT_ITEM_TYPE_PREFIX}*`,
    `${MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX}*`,
  ],
  excludeRoutineRunEvents: [`${ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX}*`],
  excludeHostedSiteEvents: [`${HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX}*`],
  excludeRoutineQuietAnswers: ['routine_quiet_answer'],
};

/** A condition on `projection_thread_messages AS message`; empty when nothing is left out. */
export const conversationMarkerSqlFilter = (exclusions: MarkerExclusions): string =>
  (Object.keys(LEFT_OUT) as (keyof MarkerExclusions)[])
    .filter((flag) => exclusions[flag] === true)
    .flatMap((flag) => LEFT_OUT[flag])
    .map((pattern) => ` AND coalesce(message.item_type, '') NOT GLOB '${pattern}'`)
    .join('');
