/*
 * Lets a model find tools in the catalogue and read how to call them. searchTools rates the
 * entries by the words of the queries and gives schemas only to the best strong matches;
 * describeTools looks up given names and returns their schemas. Both ask isOffered first, so a
 * tool that is not offered can neither be found nor described.
 */
import { BUILTIN_TOOL_CATALOG, type CatalogTool, type ToolInput } from './catalogue/catalogue.ts';
import { catalogTool } from './catalogue/tool-names.ts';
import { ToolRefused } from './tool-result.ts';

/** Results that come with their schema, ready to be called. */
const READY_SEARCH_RESULTS = 3;
const SHORT_DESCRIPTION = 180;
const DEFAULT_LIMIT = 5;

export type IsOffered = (tool: CatalogTool) => boolean;

/**
 * An underscore parts words: list_routine_runs gives list, routine and runs. Text without words
 * gives an empty set.
 */
const wordsOf = (text: string): Set<string> => new Set(text.toLowerCase().match(/[\p{L}\p{N}]+/gu));
const fullEntry = ({ name, description, inputSchema }: CatalogTool) => ({ name, description, inputSchema });
const shortEntry = ({ name, description }: CatalogTool) => ({ name, description: description.slice(0, SHORT_DESCRIPTION) });

export const searchTools = (
  { queries = [], query = '', limit = DEFAULT_LIMIT }: ToolInput<'tool_search'>,
  isOffered: IsOffered,
) => {
  const asked = [...queries, ...(query === '' ? [] : [query])].map((text) => text.toLowerCase());
  const terms = new Set(asked.flatMap((text) => [...wordsOf(text)]));
  const rated = BUILTIN_TOOL_CATALOG.filter(isOffered).map((tool) => {
    const [names, descriptions] = [wordsOf(tool.name), wordsOf(tool.description)];
    const isExact = asked.some((text) => text === tool.name || text === tool.tool);
    const isStrong = isExact || [...wordsOf(tool.tool)].every((word) => terms.has(word));
    // A term found in the name counts 3 and is not counted again for the description, so it never
    // adds 4.
    const score = [...terms].reduce((sum, term) => sum + (names.has(term) ? 3 : descriptions.has(term) ? 1 : 0), 0);
    return { tool, isExact, isStrong, score };
  });
  const found = rated
    .filter(({ isExact, score }) => isExact || score > 0)
    .sort((one, other) => Number(other.isExact) - Number(one.isExact) || other.score - one.score)
    .slice(0, limit);
  const ready = new Set(found.filter(({ isStrong }) => isStrong).slice(0, READY_SEARCH_RESULTS));
  return { tools: found.map((entry) => (ready.has(entry) ? fullEntry(entry.tool) : shortEntry(entry.tool))) };
};

export const describeTools = ({ names }: ToolInput<'tool_describe'>, isOffered: IsOffered) => {
  const tools = [...new Set(names)].map((name) => {
    const tool = catalogTool(name);
    if (tool === null || !isOffered(tool)) throw new ToolRefused(`There is no Tevu tool ${name}. Find tools with tool_search.`);
    return tool;
  });
  // Different names can lead to the same entry, so duplicates are removed once more after the
  // lookup.
  return { tools: [...new Set(tools)].map(fullEntry) };
};
