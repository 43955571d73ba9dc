/** What agents remember, look up and reuse. */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import * as z from 'zod';
import { filled, id, path, tool } from './tool-definition.ts';

const inclusion = z
  .enum(['essential', 'searchable'])
  .describe('"essential" memories are always before your eyes; "searchable" ones are found by search_memories.');
const statement = {
  sql: filled(INPUT_LIMITS.messageText),
  params: z
    .array(z.union([z.string(), z.number(), z.null()]))
    .max(100)
    .optional()
    .describe('Values for the question marks of the statement. Never write values into the statement itself.'),
};
const skillId = id.describe('As list_local_skills lists it.');
const revision = z.number().int().min(1);
const sourcePath = path.describe('The folder in your workspace that holds SKILL.md.');

export const knowledgeTools = {
  search_memories: tool('Searches what you remember about the user and their work.', {
    query: filled(INPUT_LIMITS.agentMemoryText),
    limit: z.number().int().min(1).max(25).optional(),
  }),
  list_memories: tool('Lists your memories, the newest first.', {
    cursor: id.optional().describe('The nextCursor of the page before.'),
  }),
  remember: tool(
    'Remembers a lasting fact or wish of the user for all later chats. Not for the state of the work at hand, and never for secrets.',
    {
      text: filled(INPUT_LIMITS.agentMemoryText).describe('One fact, clear without this chat.'),
      memoryId: id.optional().describe('The memory that this text replaces.'),
      inclusion: inclusion.optional(),
    },
  ),
  forget_memory: tool('Forgets a memory that is wrong or no longer wanted.', { memoryId: id }),
  set_memory_inclusion: tool('Chooses which memories are always before your eyes.', {
    changes: z
      .array(z.strictObject({ memoryId: id, inclusion }))
      .min(1)
      .max(INPUT_LIMITS.agentMemories),
  }),

  history_search: tool('Searches your earlier chats with the user, beyond what you see now.', {
    query: filled(500),
    limit: z.number().int().min(1).max(50).optional(),
  }),
  history_read: tool('Reads earlier messages of this chat in full, the newest first, or one message by its id.', {
    messageId: id.optional().describe('One message, as history_search names it.'),
    taskId: id.optional().describe('The task that the messages are from, when history_search names one.'),
    before: id.optional().describe('Only messages from before this one.'),
    author: z.enum(['user', 'assistant']).optional(),
    limit: z.number().int().min(1).max(50).optional(),
  }),

  list_local_skills: tool('Lists the skills that agents of this computer made.', {}),
  read_local_skill: tool('Reads a skill of this computer.', { skillId, revision: revision.optional() }),
  create_skill: tool('Saves a folder of your workspace as a skill that you and others can use again.', { sourcePath }),
  revise_skill: tool('Saves a new version of a skill.', {
    skillId,
    expectedRevision: revision.describe('The version that you changed.'),
    sourcePath,
  }),
  install_local_skill: tool('Installs a skill for an agent.', {
    skillId,
    revision: revision.optional(),
    agentId: id.optional().describe('You, when left out.'),
  }),
  set_skill_enabled: tool('Turns an installed skill on or off.', { skillId, enabled: z.boolean(), agentId: id.optional() }),
  uninstall_skill: tool('Removes an installed skill from an agent.', { skillId, agentId: id.optional() }),

  list_tables: tool('Lists the data tables that all agents of this computer share.', {}),
  query_data: tool('Reads shared data with a SELECT statement of SQLite.', statement),
  execute_data: tool('Creates a shared table, or changes its rows, with one statement of SQLite.', statement),
  delete_table: tool('Deletes a shared table that you made.', { name: filled(INPUT_LIMITS.sharedTableName) }),

  read_page: tool('Reads a public web page as text.', { url: filled(INPUT_LIMITS.browserUrl) }),
  csv_table: tool('Reads a CSV file of your workspace as a table: its columns, a summary and its first rows.', { path }),
  search_files: tool('Searches the files of your workspace for a text.', {
    query: filled(500),
    glob: filled(500).optional().describe('Only files whose path matches, such as **/*.md.'),
    max: z.number().int().min(1).max(500).optional(),
  }),
  image_convert: tool('Converts a picture of your workspace into another format or size.', {
    path,
    format: z.enum(['png', 'jpeg']),
    maxEdge: z.number().int().min(1).max(INPUT_LIMITS.browserDimension).optional().describe('Pixels of the longer edge.'),
    quality: z.number().int().min(1).max(100).optional(),
  }),
};
