/** What reaches beyond the agent and its chat: the screen, MCP servers, friends, messengers, channels, queues, paid media. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { MEDIA_PROVIDER_IDS } from '@tevu/contracts/ipc-approvals';
import { LOCAL_MESSAGING_PLATFORMS } from '@tevu/contracts/local-messaging';
import * as z from 'zod';
import { filled, id, ids, path, tool } from './tool-definition.ts';

const ACCOUNT_ID = 80;
const NICK = 40;
const FRIEND_FILES = 10;
const friendMessage = {
  text: z.string().max(INPUT_LIMITS.messageText).optional(),
  format: z.enum(['markdown', 'plain']).optional(),
  paths: z
    .array(path)
    .max(FRIEND_FILES, 'A friend message can include 10 files.')
    .optional()
    .describe('Files of your workspace.'),
  mermaid: z.string().max(INPUT_LIMITS.messageText).optional().describe('A Mermaid diagram, sent as a picture.'),
};
const saysSomething = ({
  text,
  paths,
  mermaid,
}: {
  text?: string | undefined;
  paths?: string[] | undefined;
  mermaid?: string | undefined;
}) => Boolean(text?.trim() || paths?.length || mermaid?.trim());
const SAY_SOMETHING = 'Pass text, paths, or mermaid.';

const mcpServer = {
  name: filled(INPUT_LIMITS.mcpServerName),
  command: filled(INPUT_LIMITS.mcpCommand).optional().describe('The program of a local server.'),
  args: z.array(z.string().max(INPUT_LIMITS.mcpArgValue)).max(INPUT_LIMITS.mcpArgs).optional(),
  workingDirectory: path.optional(),
  url: filled(INPUT_LIMITS.mcpUrl).optional().describe('The address of a remote server.'),
  enabled: z.boolean().optional(),
};
const mediaJob = { provider: z.enum(MEDIA_PROVIDER_IDS), jobId: id };

export const outsideTools = {
  show_visual: tool(
    'Shows the user a web page that you write, inside the chat: a chart, a mock-up, an interactive explanation.',
    {
      html: filled(8_000_000).describe('A complete page. It reaches no network: everything must be in it.'),
      title: filled(INPUT_LIMITS.agentTitle),
      height: z.number().int().min(40).max(2000).describe('Pixels that the page needs.'),
    },
  ),
  list_capture_sources: tool('Lists the screens and windows that you can take a picture of.', {}),
  capture_screen: tool('Takes a picture of a screen, a window or a part of the screen, after the user allowed it.', {
    target: z.enum(['display', 'window', 'region']),
    displayId: id.optional(),
    windowId: id.optional(),
    region: z
      .strictObject({ x: z.number().int(), y: z.number().int(), width: z.number().int().min(1), height: z.number().int().min(1) })
      .optional(),
  }),

  list_mcp_servers: tool('Lists the MCP servers of this computer.', {}),
  save_mcp_server: tool('Adds an MCP server, or changes one, after the user allowed it.', {
    mcpServerId: id.optional(),
    ...mcpServer,
  }),
  set_mcp_server_enabled: tool('Turns an MCP server on or off.', { mcpServerId: id, enabled: z.boolean() }),
  remove_mcp_server: tool('Removes an MCP server.', { mcpServerId: id }),
  test_mcp_server: tool('Connects to an MCP server and lists its tools.', { mcpServerId: id }),

  send_to_friend: {
    description: 'Sends a message to a friend of the user, who sees it first.',
    input: z
      .strictObject({
        nick: filled(NICK).optional().describe('The friend’s nick, with or without @.'),
        accountId: filled(ACCOUNT_ID).optional().describe('The friend’s account id, when you already have it.'),
        ...friendMessage,
      })
      .refine(({ nick, accountId }) => nick !== undefined || accountId !== undefined, 'Pass nick or accountId.')
      .refine(saysSomething, SAY_SOMETHING),
  },
  send_to_group: {
    description: 'Sends a message to a group of the user’s friends, after the user allowed it.',
    input: z.strictObject({ groupId: id, ...friendMessage }).refine(saysSomething, SAY_SOMETHING),
  },
  reply_to_friend: {
    description: 'Answers a message of a friend of the user, after the user allowed it.',
    input: z
      .strictObject({ accountId: filled(ACCOUNT_ID), replyToMessageId: id, ...friendMessage })
      .refine(saysSomething, SAY_SOMETHING),
  },
  read_friend_history: tool('Reads messages between the user and a friend or group, after the user allowed it.', {
    destination: z.discriminatedUnion('kind', [
      z.strictObject({ kind: z.literal('friend'), accountId: filled(ACCOUNT_ID) }),
      z.strictObject({ kind: z.literal('group'), groupId: id }),
    ]),
    messageIds: ids(50),
  }),
  send_connector_message: tool('Sends a message through a messenger of the user, who allows each one.', {
    connector: z.enum(LOCAL_MESSAGING_PLATFORMS),
    destinationId: id,
    text: filled(INPUT_LIMITS.directMessageText),
  }),

  channel_assign: tool('Hands part of your work in a channel to another agent of the channel.', {
    recipient: filled(200).describe('The id or name of the agent.'),
    text: filled(INPUT_LIMITS.messageText),
  }),
  channel_update_routine: tool('Changes a routine of the channel in which you work.', {
    routineId: id,
    name: filled(INPUT_LIMITS.routineName).optional(),
    instruction: filled(INPUT_LIMITS.routineInstruction).optional(),
    active: z.boolean().optional(),
  }),
  channel_forget_memory: tool('Forgets a memory of the channel in which you work.', { memoryId: id }),

  start_task_queue: tool('Asks the user to start the task queue that their message named.', {}),
  add_queue_tasks: tool('Adds tasks to a task queue.', {
    queue: filled(INPUT_LIMITS.agentTitle).describe('The name of the queue.'),
    tasks: z.array(filled(INPUT_LIMITS.messageText)).min(1).max(INPUT_LIMITS.agentTasks),
  }),
  record_task_result: tool('Records how the queue’s task on which you work ended.', {
    outcome: z.discriminatedUnion('state', [
      z.strictObject({ state: z.literal('succeeded'), result: filled(INPUT_LIMITS.messageText) }),
      z.strictObject({ state: z.enum(['failed', 'blocked']), reason: filled(INPUT_LIMITS.messageText) }),
    ]),
  }),

  list_media_models: tool('Lists what can make pictures and videos for you, with the user’s own keys.', {}),
  create_media: tool('Makes a picture or video. It can cost the user money, so they may be asked first.', {
    provider: z.enum(MEDIA_PROVIDER_IDS),
    utility: filled(200),
    options: z.record(z.string().max(80), z.union([z.string().max(INPUT_LIMITS.messageText), z.number(), z.boolean()])),
  }),
  read_media_job: tool('Looks whether a picture or video is done, and saves it into your workspace.', mediaJob),
};
