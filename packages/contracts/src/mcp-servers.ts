/** MCP servers that agents use: their settings, and the sign-in that a host relays to a member's browser. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  integer,
  list,
  nullable,
  oneOf,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { isWebAddress } from './external-links.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { legacyOf } from './legacy-names.ts';

export const MCP_TRANSPORTS = ['stdio', 'http'] as const;
export type McpTransport = (typeof MCP_TRANSPORTS)[number];

const pairs = (names: number, value: number, maximum: number) => list(record({ key: text(names), value: text(value) }), maximum);
const config = record({
  /** Empty until the server is saved. */
  id: text(INPUT_LIMITS.identifier),
  name: text(INPUT_LIMITS.mcpServerName),
  transport: oneOf(MCP_TRANSPORTS),
  enabled: boolean,
  command: text(INPUT_LIMITS.mcpCommand),
  args: list(text(INPUT_LIMITS.mcpArgValue), INPUT_LIMITS.mcpArgs),
  env: pairs(INPUT_LIMITS.mcpEnvName, INPUT_LIMITS.mcpEnvValue, INPUT_LIMITS.mcpEnvVariables),
  /** Variables of this computer that the program also gets. */
  envPassthrough: list(text(INPUT_LIMITS.mcpEnvName), INPUT_LIMITS.mcpEnvVariables),
  workingDirectory: text(INPUT_LIMITS.path),
  url: text(INPUT_LIMITS.mcpUrl),
  headers: pairs(INPUT_LIMITS.mcpEnvName, INPUT_LIMITS.mcpHeaderValue, INPUT_LIMITS.mcpHeaders),
});
export interface McpServerConfig extends TypeOf<typeof config> {}
export const mcpServerConfig: Rule<McpServerConfig> = config;
export const isMcpServerConfig: Predicate<McpServerConfig> = config.is;

/** The servers that the application brings: computer use, and the one of the GitHub connector. */
export const BUILT_IN_MCP_SERVER_IDS = ['tevu-computer-use', 'tevu-github'] as const;

/** Names of the servers that the application adds itself. */
export const isReservedMcpServerName = (name: string): boolean => {
  const lower = name.trim().toLowerCase();
  return lower === 'computer_use' || ['tevu', legacyOf('tevu')].some((own) => lower === own || lower.startsWith(`${own}_`));
};

export type McpConfigErrors = Partial<Record<'name' | 'command' | 'url', string>>;
/** Why a form cannot be saved yet, by field. */
export const mcpConfigErrors = (draft: Pick<McpServerConfig, 'name' | 'transport' | 'command' | 'url'>): McpConfigErrors => {
  const errors: McpConfigErrors = {};
  const name = draft.name.trim();
  if (name === '') errors.name = 'Enter a name for this MCP server.';
  else if (name.length > INPUT_LIMITS.mcpServerName) {
    errors.name = `Use ${INPUT_LIMITS.mcpServerName} characters or fewer for the name.`;
  } else if (isReservedMcpServerName(name)) errors.name = `tevu already uses the name ${name}.`;
  if (draft.transport === 'stdio') {
    if (draft.command.trim() === '') errors.command = 'Enter the command that launches this server.';
  } else if (!isWebAddress(draft.url)) errors.url = 'Enter an http or https address.';
  return errors;
};

const testResult = record({ toolCount: count, error: nullable(anyText) });
/** What a test or a sign-in found. */
export interface McpTestResult extends TypeOf<typeof testResult> {}
export const mcpTestResult: Rule<McpTestResult> = testResult;
export const isMcpTestResult: Predicate<McpTestResult> = testResult.is;

const callback = record({ port: integer(1, 65_535), path: anyText, state: nullable(anyText) });
/** Where on this computer a browser returns to after a sign-in. */
export interface LoopbackCallback extends TypeOf<typeof callback> {}

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]'];
/** The callback that the sign-in page itself names, so that a host's word never decides which port is listened on. */
export const loopbackCallback = (page: string): LoopbackCallback | null => {
  if (!URL.canParse(page)) return null;
  const { searchParams } = new URL(page);
  const redirect = searchParams.get('redirect_uri') ?? '';
  if (!URL.canParse(redirect)) return null;
  const { protocol, hostname, port, pathname } = new URL(redirect);
  if (protocol !== 'http:' || !LOOPBACK_HOSTS.includes(hostname) || port === '') return null;
  return { port: Number(port), path: pathname, state: searchParams.get('state') };
};

const relay = record({
  authorizeUrl: nullable(text(INPUT_LIMITS.signInRelayAddress)),
  callback: nullable(callback as Rule<LoopbackCallback>),
  result: nullable(mcpTestResult),
});
export interface SignInRelayStatus extends TypeOf<typeof relay> {}
export const decodeSignInRelayStatus: Decoder<SignInRelayStatus> = decoder<SignInRelayStatus>(
  relay,
  'Invalid sign-in relay response.',
);

const signInApp = record({ clientId: text(INPUT_LIMITS.mcpClientId), scope: text(INPUT_LIMITS.mcpScope) });
/** The OAuth client that a host keeps for one MCP server. Its secret never leaves the host. */
export interface McpSignInApp extends TypeOf<typeof signInApp> {}
const signInAppState = record({
  redirectUrl: nullable(text(INPUT_LIMITS.mcpUrl)),
  app: nullable(signInApp as Rule<McpSignInApp>),
});
export interface McpSignInAppState extends TypeOf<typeof signInAppState> {}
export const decodeMcpSignInAppState: Decoder<McpSignInAppState> = decoder<McpSignInAppState>(
  signInAppState,
  'Invalid MCP server response.',
);
