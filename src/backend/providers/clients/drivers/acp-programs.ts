/** The drivers of programs that speak the Agent Client Protocol. */
import { homedir } from 'node:os';
import { join } from 'node:path';
import { agentProviderDescriptor, agentProviderName } from '@tevu/contracts/agent-providers';
import { customProviderOfModel } from '@tevu/contracts/custom-models';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { AcpAgentClient, type AcpClientOptions } from '../acp/acp-client.ts';
import type { AcpFlavor } from '../acp/acp-flavor.ts';
import {
  ANTIGRAVITY_ACP_FLAVOR,
  CLINE_ACP_FLAVOR,
  CURSOR_ACP_FLAVOR,
  GROK_ACP_FLAVOR,
  OPENCODE_ACP_FLAVOR,
} from '../acp/acp-flavors.ts';
import { clineFreeModels, OPENCODE_FREE_MODEL_FALLBACKS } from '../acp/acp-free-models.ts';
import type { AgentProviderClient } from '../contract.ts';
import { customEndpointUnreachable } from '../endpoint-probe.ts';
import { grokInboundLine, grokLineTransform } from '../grok/grok-output.ts';
import { grokRateLimits } from '../grok/grok-usage.ts';
import { cliPathEnvironment } from '../login-shell.ts';
import { openCodeModelName, providerEntry } from '../opencode-endpoints.ts';
import type { LocatedProgram, ProgramProvider } from '../program-detection.ts';
import type { Confinement, ProviderClientContext, ProviderDriver } from './driver.ts';

type OwnOptions = Partial<AcpClientOptions> & Pick<AcpClientOptions, 'argv' | 'flavor'>;
interface Start {
  readonly context: ProviderClientContext;
  readonly confinement: Confinement | undefined;
  readonly isProfile: boolean;
}

const acpDriver = (
  id: ProgramProvider,
  optionsOf: (start: Start) => OwnOptions,
  rest: Pick<ProviderDriver, 'signInFile'> = {},
): ProviderDriver => {
  const create = (program: LocatedProgram, requestTimeoutMs: number, start: Start): AgentProviderClient => {
    const { context, confinement, isProfile } = start;
    const own = optionsOf(start);
    return new AcpAgentClient({
      provider: id,
      executable: program.executable,
      requestTimeoutMs,
      processes: context.processes,
      label: agentProviderName(id),
      signInMessage: sourceText(agentProviderDescriptor(id).signInMessage),
      discoveryCwd: () => context.discoveryFolder(id),
      toolBridge: isProfile ? null : context.toolBridge,
      isConfined: confinement !== undefined,
      ...own,
      environment: () => {
        const base = { ...cliPathEnvironment(program), ...context.accountEnvironment, ...own.environment?.() };
        return { ...base, ...context.agentEnvironment({ ...process.env, ...base }) };
      },
      ...(confinement && { start: context.confine(id, confinement) }),
    });
  };
  return {
    id,
    program: id,
    createClient: (program, timeout, context, confinement) =>
      create(program, timeout, { context, confinement, isProfile: false }),
    createProfileClient: (program, timeout, context) =>
      create(program, timeout, { context, confinement: undefined, isProfile: true }),
    signIn: { kind: 'program' },
    authState: (account) => (account ? { kind: account.type, email: account.email ?? null } : { kind: 'unknown' }),
    ...rest,
  };
};

/** One process serves agents of every level, so it always asks; the application answers for those that need not. */
const OPENCODE_CONFIGURATION = { permission: { bash: 'ask', edit: 'ask' } };

const endpointOf = (model: string, { modelEndpoints }: ProviderClientContext) => {
  const endpoint = customProviderOfModel(model, modelEndpoints());
  if (endpoint === undefined) return null;
  const { baseUrl, name } = endpoint;
  return { baseUrl, shown: { name, host: URL.canParse(baseUrl) ? new URL(baseUrl).host : baseUrl } };
};

export const openCodeDriver = acpDriver('opencode', ({ context, isProfile }) => ({
  argv: ['acp'],
  flavor: OPENCODE_ACP_FLAVOR,
  toolScope: 'folder',
  fallbackModels: OPENCODE_FREE_MODEL_FALLBACKS,
  modelName: (id, name) => openCodeModelName(id, name, context.modelEndpoints),
  customEndpoint: (model) => endpointOf(model, context)?.shown ?? null,
  customEndpointUnreachable: async (model) => {
    const served = endpointOf(model, context);
    return served && customEndpointUnreachable(served.baseUrl, served.shown);
  },
  redactValues: () =>
    context.modelEndpoints().flatMap(({ apiKey = '', headers }) => [apiKey, ...headers.map(({ value }) => value)]),
  environment: () => {
    const configuration = { ...OPENCODE_CONFIGURATION, ...(isProfile && { tools: { '*': false } }) };
    const provider = Object.fromEntries(context.modelEndpoints().map((endpoint) => [endpoint.id, providerEntry(endpoint)]));
    return { OPENCODE_CONFIG_CONTENT: JSON.stringify({ ...configuration, provider }) };
  },
}));

const GEMINI_API_KEY_METHOD = 'gemini-api-key';

export const antigravityDriver = acpDriver('antigravity', ({ context }) => {
  // A saved key belongs to the provider's own sign-in, and never to an added account.
  const key = () => (context.accountEnvironment ? null : context.apiKey('antigravity'));
  return {
    argv: ['--acp'],
    flavor: ANTIGRAVITY_ACP_FLAVOR,
    environment: () => {
      const saved = key();
      return saved === null ? {} : { GEMINI_API_KEY: saved };
    },
    redactValues: () => [key() ?? ''],
    savedKeyRefusedMessage: () => (key() === null ? null : sourceText('error.provider.geminiKeyRefused')),
    authenticate: async (request, { authMethods }) => {
      const offered = Array.isArray(authMethods) ? authMethods.filter(isDynamicRecord).map(({ id }) => id) : [];
      if (key() !== null && offered.includes(GEMINI_API_KEY_METHOD)) {
        await request('authenticate', { methodId: GEMINI_API_KEY_METHOD });
      }
    },
  };
});

export const cursorDriver = acpDriver('cursor', () => ({ argv: ['acp'], flavor: CURSOR_ACP_FLAVOR }));

export const clineDriver = acpDriver('cline', ({ context, isProfile }) => {
  const serverList = isProfile ? null : context.privateFile('cline-tools.json');
  return {
    argv: ['--acp'],
    flavor: CLINE_ACP_FLAVOR,
    toolScope: 'process',
    ...(!isProfile && { unlistedModels: clineFreeModels() }),
    ...(serverList !== null && { serverList }),
    // Otherwise it leaves a process behind that nobody ends.
    environment: () => ({
      CLINE_SESSION_BACKEND_MODE: 'local',
      ...(serverList !== null && { CLINE_MCP_SETTINGS_PATH: serverList }),
    }),
  };
});

const GROK_PROFILE = ['--tools=', '--deny', '*', '--no-subagents', '--disable-web-search'];
const grokFlavor: AcpFlavor = GROK_ACP_FLAVOR;

export const grokDriver = acpDriver(
  'grok',
  ({ isProfile }) => ({
    argv: ['--no-auto-update', ...(isProfile ? GROK_PROFILE : []), 'agent', 'stdio'],
    flavor: grokFlavor,
    filter: () => grokLineTransform(grokInboundLine),
    environment: () => ({ GROK_OAUTH2_REFERRER: 'tevu', GROK_FEEDBACK_ENABLED: '0', GROK_WORKFLOWS: '0' }),
    readAccount: async (request) => {
      const answer = await request('_x.ai/auth/info', {});
      const { email, authenticated, auth_method: method } = isDynamicRecord(answer) ? answer : {};
      if (authenticated === false) return { account: null, requiresOpenaiAuth: true };
      const account = { type: isString(method) ? method : 'grok', ...(isString(email) && { email }) };
      return { account, requiresOpenaiAuth: false };
    },
    readRateLimits: async (request) => grokRateLimits(await request('_x.ai/billing', {})),
    // Grok takes a second prompt of a session into the turn that runs.
    steer: (request, { sessionId, prompt }) => request('session/prompt', { sessionId, prompt }),
  }),
  { signInFile: () => join(process.env.GROK_HOME?.trim() || join(homedir(), '.grok'), 'auth.json') },
);
