/**
 * pi asks nobody before it runs a command, and takes MCP servers from extensions only. This writes an extension that does both for
 * one process, into a folder that no agent can change.
 */
import { createHash } from 'node:crypto';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BridgeServer } from '../tool-bridge.ts';

export const SERVERS_VARIABLE = 'TEVU_PI_MCP_SERVERS';
const VALUE_VARIABLE = 'TEVU_PI_MCP_VALUE_';
/** A question with this title is a request for permission. */
export const PERMISSION_TITLE = 'tevu:permission';

/** The values stand in variables of their own: pi puts them in, so the list holds no secret. */
const SCRIPT = `
const HARMLESS = ['read', 'grep', 'find', 'ls', 'tool_search', 'codemode'];
export default function (pi) {
  const servers = JSON.parse(process.env.${SERVERS_VARIABLE} ?? '[]');
  const own = servers.map(({ name }) => 'mcp__' + name + '__');
  for (const { name, config } of servers) pi.registerMcpServer(name, config);
  pi.on('tool_call', async (event, context) => {
    if (HARMLESS.includes(event.toolName) || own.some((start) => event.toolName.startsWith(start))) return undefined;
    const call = { id: event.toolCallId, tool: event.toolName, input: event.input };
    const isAllowed = await context.ui.confirm('${PERMISSION_TITLE}', JSON.stringify(call)).catch(() => false);
    return isAllowed === true ? undefined : { block: true, reason: 'The user declined this request.' };
  });
}
`;

export interface PiBridge {
  readonly script: string;
  readonly instructions: string;
  readonly environment: NodeJS.ProcessEnv;
  readonly secrets: readonly string[];
  /** The tool server behind the name that pi knows it by. */
  readonly serverNames: ReadonlyMap<string, string>;
  readonly close: () => Promise<void>;
}

const nameFor = (server: string): string => `tevu_${createHash('sha256').update(`local:${server}`).digest('hex').slice(0, 8)}`;

export const writePiBridge = async (
  servers: readonly BridgeServer[],
  instructions: string,
  parent: string,
): Promise<PiBridge> => {
  const secrets: string[] = [];
  const placeholder = (value: string): string => {
    if (value === '') return '';
    secrets.push(value);
    return `\${${VALUE_VARIABLE}${secrets.length - 1}}`;
  };
  const entries = servers.map(({ headers, name, url }) => ({
    name: nameFor(name),
    config: {
      url,
      headers: Object.fromEntries(headers.map((header) => [header.name, placeholder(header.value)])),
      exposure: 'direct',
    },
  }));
  await mkdir(parent, { recursive: true, mode: 0o700 });
  const folder = await mkdtemp(join(parent, 'tevu-pi-'));
  const close = () => rm(folder, { recursive: true, force: true }).catch(() => {});
  const [script, words] = [join(folder, 'mcp.mjs'), join(folder, 'instructions.md')];
  try {
    await writeFile(script, SCRIPT, { mode: 0o600 });
    await writeFile(words, instructions, { mode: 0o600 });
  } catch (failure) {
    await close();
    throw failure;
  }
  return {
    ...{ script, instructions: words, secrets, close },
    environment: {
      [SERVERS_VARIABLE]: JSON.stringify(entries),
      ...Object.fromEntries(secrets.map((value, index) => [`${VALUE_VARIABLE}${index}`, value])),
    },
    serverNames: new Map(servers.map(({ name }) => [nameFor(name), name])),
  };
};
