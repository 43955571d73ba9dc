/** The names under which models call a tool: qualified, as a tool of an MCP server, or bare where that is clear. */
import { legacyOf } from '@tevu/contracts/legacy-names';
import { BUILTIN_TOOL_CATALOG, type CatalogTool } from './catalogue.ts';

const LEGACY_START = new RegExp(`^((?:mcp__)?)${legacyOf('tevu')}(?=[._])`);
/** Stored sessions of older builds name the same tools with the older product word. */
export const currentToolName = (name: string): string => name.replace(LEGACY_START, '$1tevu');

/** A namespace never holds two underscores in a row. */
const BRIDGED = /^mcp__([^_]+(?:_[^_]+)*)__(.+)$/;

export const catalogTool = (requested: string): CatalogTool | null => {
  const name = currentToolName(requested);
  const qualified = BUILTIN_TOOL_CATALOG.find((entry) => entry.name === name);
  if (qualified) return qualified;
  const [, namespace, tool] = BRIDGED.exec(name) ?? [];
  const bridged = BUILTIN_TOOL_CATALOG.find((entry) => entry.namespace === namespace && entry.tool === tool);
  if (bridged) return bridged;
  const [bare = null, ...others] = BUILTIN_TOOL_CATALOG.filter((entry) => entry.tool === name);
  return others.length === 0 ? bare : null;
};
