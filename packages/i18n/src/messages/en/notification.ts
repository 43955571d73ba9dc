/*
 * Holds the English titles and bodies of notifications about agents, workflows, usage limits and
 * the load of the machine.
 */
import { defineMessages } from '../../define-messages.ts';

/**
 * {percent} must bring its own percent sign, as the text adds none: "90%" gives "90% used". A
 * usage limit has two bodies, and bodyResets is the one for a known reset time: a count of 2 and a
 * reset of "15:00" read "2 agents wait until 15:00.", while body leaves the time out.
 */
export default defineMessages('notification', {
  'notification.channelMessage': 'New message',
  'notification.channelTitle': '{agent} in {channel}',
  'notification.customizeTrash': {
    one: 'These are deleted for good in {count} day: {items}',
    other: 'These are deleted for good in {count} days: {items}',
  },
  'notification.failed': 'Could not start',
  'notification.finished': 'Is done',
  'notification.machineAlert.body': '{percent} used',
  'notification.machineAlert.cpu': 'The processor is busy',
  'notification.machineAlert.disk': 'The disk is almost full',
  'notification.machineAlert.memory': 'The memory is almost full',
  'notification.needsApproval': 'Asks for your approval',
  'notification.needsApprovalFor': 'Asks to: {action}',
  'notification.needsBrowserStep': 'Needs you in the browser',
  'notification.needsInput': 'Has a question',
  'notification.test': 'Notifications work.',
  'notification.toasts': 'Notifications',
  'notification.usageLimit.body': { one: '{count} agent waits.', other: '{count} agents wait.' },
  'notification.usageLimit.bodyResets': {
    one: '{count} agent waits until {reset}.',
    other: '{count} agents wait until {reset}.',
  },
  'notification.usageLimit.title': '{provider} has reached its usage limit',
  'notification.welcome': 'tevu is ready.',
  'notification.workflowApproval': 'A workflow asks for your approval',
  'notification.workflowOutput': 'A workflow has an answer',
});
