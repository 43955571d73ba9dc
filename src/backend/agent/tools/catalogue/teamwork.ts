/** Working with other agents, and beside the own chat. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import * as z from 'zod';
import { filled, id, path, tool } from './tool-definition.ts';

/**
 * Trimming comes before the length test, so a message of blanks alone is refused. describe()
 * returns a new schema, so the hints for text and brief do not leak into task_followup, which uses
 * this one bare.
 */
const message = filled(INPUT_LIMITS.messageText);
/**
 * Checks the form only. Whether the task exists and belongs to the caller is decided by ownTask in
 * task-tools.ts.
 */
const taskId = id.describe('The task, as start_task named it.');

/**
 * Only descriptions and input schemas stand here; the handlers of the four task tools are in
 * taskTools. Recipients use a length of their own instead of the id schema because they may be
 * names as well as ids. A tool with an empty shape, such as list_agents, refuses every argument,
 * since the object is strict.
 */
export const teamworkTools = {
  send_message: tool(
    'Sends a message to other Tevu agents. Each works on it in its own chat, and the answers come to this chat as messages, so end your turn when you wait for them.',
    {
      recipientAgentIds: z
        .array(filled(200))
        .min(1)
        .max(INPUT_LIMITS.messageRecipients)
        .describe('Ids or names of agents, as list_agents lists them.'),
      text: message.describe('All that the recipients must know: they do not see this chat.'),
      replyToMessageId: id.optional().describe('The message of an agent that this one answers.'),
      expectsReply: z.boolean().optional().describe('False when you need no answer.'),
      paths: z
        .array(path)
        .max(INPUT_LIMITS.attachments)
        .optional()
        .describe('Files of your workspace or the shared folder to attach.'),
    },
  ),
  list_agents: tool('Lists the agents with whom you can work, what each is for and whether it is busy.', {}),
  interrupt_agent: tool('Stops an agent that works on something you handed to it.', {
    agentId: id,
    messageId: id.optional().describe('Your message whose work shall end; without it, all that the agent does for you.'),
  }),
  start_task: tool(
    'Starts a task of your own that runs beside this chat. Its result comes to this chat when it is done. Several tasks run side by side.',
    {
      title: filled(INPUT_LIMITS.agentTaskTitle),
      brief: message.describe('All that the task must know: it does not see this chat.'),
    },
  ),
  task_followup: tool('Gives one of your tasks more work.', { taskId, text: message }),
  task_stop: tool('Stops what one of your tasks does now. It can get new work later.', { taskId }),
  task_archive: tool('Ends one of your tasks for good.', { taskId }),
  await_event: tool(
    'Keeps a request of the user open for a later run of one of your routines, for example when a long command ends. Then end your turn.',
    {
      note: filled(INPUT_LIMITS.agentWaitNote).describe('What to do with the request when the run comes.'),
      routineId: id.optional().describe('The routine whose run continues the request; any, when left out.'),
    },
  ),
  close_wait: tool('Closes a wait whose request is done, or can no longer be done.', { waitId: id }),
  list_waits: tool('Lists your open waits.', {}),
};
