/*
 * Words the list of waiting messages in English: editing, deleting, moving and steering them, and
 * why one still waits.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * The steerFallback texts give two reasons for the same wait: the agent program takes nothing
 * while it works, or adding the message failed. Positions are meant for people, so the first place
 * is 1, as in "Moved to place 1 of 4".
 */
export default defineMessages('queue', {
  'queue.attachment': 'Attached file',
  'queue.delete.confirm': 'Delete',
  'queue.delete.description': 'It stands in the composer right now. What you changed is lost too.',
  'queue.delete.title': 'Delete this message?',
  'queue.hold.channelTask': 'Waits until the work for {channel} is done',
  'queue.item.deleteLabel': 'Delete message {position}',
  'queue.item.editing': 'Being edited',
  'queue.item.editLabel': 'Edit message {position}',
  'queue.item.runAsTaskLabel': 'Run message {position} as a task',
  'queue.item.steer': 'Steer',
  'queue.item.steerFallback.providerUnsupported':
    'Waits for the next turn, because the agent program takes nothing while it works',
  'queue.item.steerFallback.steerFailed': 'Waits for the next turn, because it could not be added to this one',
  'queue.item.steering': 'Steering…',
  'queue.item.steerLabel': 'Steer the running turn with message {position}',
  'queue.label': 'Waiting messages',
  'queue.moved': 'Moved to place {position} of {total}',
});
