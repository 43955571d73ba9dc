/** Sessions start with few tools; a model finds the others with these. */
import * as z from 'zod';
import { filled, tool } from './tool-definition.ts';

export const discoveryTools = {
  tool_search: tool(
    'Finds more Tevu tools by words, such as "routine" or "remember". Search before you say that you cannot do something. Results with a schema can be called at once; read the others with tool_describe first.',
    {
      query: z.string().max(500).optional().describe('Words that say what you want to do.'),
      queries: z.array(z.string().max(500)).max(10).optional().describe('Several searches at once.'),
      limit: z.number().int().min(1).max(20).optional().describe('How many tools to list, 5 unless given.'),
    },
  ),
  tool_describe: tool('Gives the full descriptions and argument schemas of Tevu tools that you know by name.', {
    names: z.array(filled(200)).min(1).max(20).describe('Names as tool_search lists them, such as "tevu.create_routine".'),
  }),
  tool_call: tool('Calls any Tevu tool by its name. Look its arguments up with tool_search or tool_describe first.', {
    name: filled(200).describe('The name, such as "tevu.create_routine".'),
    arguments: z.record(z.string(), z.unknown()).optional().describe('The arguments of that tool.'),
  }),
};
