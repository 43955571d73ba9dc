/** Calls of the application's own tools, in every form in which agent programs name them. */
import { currentAndLegacy } from '@tevu/contracts/legacy-names';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../../providers/clients/contract.ts';

const OWN = currentAndLegacy('tevu');
const BROWSER = currentAndLegacy('tevu_browser');
const NAMESPACES = [...OWN, ...BROWSER].join('|');
const QUALIFIED = new RegExp(`^(?:mcp__(${NAMESPACES})__|(${NAMESPACES})\\.)(\\w{1,64})$`);
const MCP_NAME = /^mcp__(.+?)__(.+)$/;
/** Calls the tool that its arguments name. */
const BRIDGE = 'tool_call';

export interface OwnTool {
  readonly isBrowser: boolean;
  readonly tool: string;
}
const ownToolOf = (namespace: string, tool: string): OwnTool | null => {
  const isBrowser = BROWSER.includes(namespace);
  return isBrowser || OWN.includes(namespace) ? { isBrowser, tool } : null;
};

/** Reads "tevu.remember" and "mcp__tevu__remember"; null for the tools of others and for bare names. */
export const qualifiedOwnTool = (name: string): OwnTool | null => {
  const [, bridged, dotted, tool = ''] = QUALIFIED.exec(name.trim()) ?? [];
  return ownToolOf(bridged ?? dotted ?? '', tool);
};

/** Server and tool of a name as Claude gives it to the tools of MCP servers. */
export const mcpToolName = (name: unknown): { readonly server: string; readonly tool: string } | null => {
  const [, server, tool] = (isString(name) && MCP_NAME.exec(name)) || [];
  return server === undefined || tool === undefined ? null : { server, tool };
};

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const directArguments = (item: ThreadItem): DynamicRecord => recordOf(item.arguments ?? item.stepInput);

const calledDirectly = (item: ThreadItem): OwnTool | null => {
  const { type, name, namespace, server, tool } = item;
  if (type === 'toolCall') return isString(name) ? qualifiedOwnTool(name) : null;
  if (!isString(tool)) return null;
  if (type === 'dynamicToolCall') return ownToolOf(isString(namespace) ? namespace : 'tevu', tool);
  return type === 'mcpToolCall' && isString(server) ? ownToolOf(server, tool) : null;
};

const isBridge = (called: OwnTool | null): boolean => called !== null && !called.isBrowser && called.tool === BRIDGE;

/** The tool that is called in the end, when it is one of the application's own. */
export const ownTool = (item: ThreadItem): OwnTool | null => {
  const called = calledDirectly(item);
  if (!isBridge(called)) return called;
  const { name } = directArguments(item);
  return isString(name) ? qualifiedOwnTool(name) : null;
};

/** What the tool was given: of a call through the bridge, what the inner tool was given. */
export const toolArguments = (item: ThreadItem): DynamicRecord => {
  const given = directArguments(item);
  return isBridge(calledDirectly(item)) ? recordOf(given.arguments) : given;
};
