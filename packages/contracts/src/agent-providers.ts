/** What main process and pages must know about each agent program, in one table. */
import { AGENT_PROVIDERS, isProviderId, type ModelId, type ProviderId, type ProviderRef } from './agents.ts';

/**
 * How a program keeps an agent that may write in its workspace only:
 * - tool-sandbox: its client checks every tool
 * - command-sandbox: the program confines the commands that it runs
 * - confined-process: the whole program runs confined
 * - none: it can't, so such an agent does not start on it
 */
export type WorkspaceEnforcement = 'tool-sandbox' | 'command-sandbox' | 'confined-process' | 'none';

/** Whether the program reviews its own requests: not at all, only to refuse them, or also to approve them for the person. */
export type ApprovalReviewer = 'none' | 'refuses' | 'approves';

/** What the person does with a sign-in that runs without a browser on the same computer. */
export type CodeSignIn = 'code' | 'paste' | 'link';

type SignInMessage = `error.provider.${Exclude<ProviderId, 'acp'> | 'customAgent'}SignIn`;

export interface AgentProviderDescriptor {
  readonly id: ProviderId;
  readonly displayName: string;
  /** The name of the program itself, as provider rows show it. */
  readonly cliName: string;
  /** Place in pickers and lists. */
  readonly pickerOrder: number;
  readonly workspaceEnforcement: WorkspaceEnforcement;
  readonly approvalReviewer: ApprovalReviewer;
  readonly reportsUsage: boolean;
  /** The model of a new agent; null takes the first one that the program lists. */
  readonly defaultModel: ModelId | null;
  /** The model whose limits count as the provider's own; null reads the limits of the whole account. */
  readonly defaultUsageModel: ModelId | null;
  /** Folders of a workspace from which the program reads skills, the preferred one first. */
  readonly skillFolders: readonly string[];
  readonly signInMessage: SignInMessage;
  /** The outside page that helps to install the program; null for one that the application brings itself. */
  readonly installGuideLink: 'claude-install' | 'opencode-install' | 'agent-setup' | null;
  /** Where the sign-in in a browser ends: on a page of the provider's own, or back at the waiting program. */
  readonly signInPageEnd: 'page' | 'callback' | null;
  readonly localCodeSignIn: CodeSignIn | null;
  /** Runs only on the computer that shows the page, unless a joined host lists it. */
  readonly localOnly: boolean;
  /** Each of its agents has a process of its own: the program cannot tell which of its sessions calls a tool. */
  readonly ownProcess: boolean;
  /** The program cannot tell side by side turns of one agent apart, so they run one after the other. */
  readonly oneTurnAtATime: boolean;
  /** Has no sign-in: it runs on the pi program with the person's API key alone. */
  readonly keyOnly: boolean;
}

type Row = Omit<AgentProviderDescriptor, 'id' | 'signInMessage'>;

const local = {
  workspaceEnforcement: 'confined-process',
  approvalReviewer: 'none',
  reportsUsage: false,
  defaultModel: null,
  defaultUsageModel: null,
  installGuideLink: 'agent-setup',
  signInPageEnd: null,
  localCodeSignIn: null,
  localOnly: true,
  ownProcess: false,
  oneTurnAtATime: false,
  keyOnly: false,
} as const satisfies Partial<Row>;
const keyOnly = {
  ...local,
  cliName: 'pi',
  skillFolders: ['.agents/skills', '.pi/skills'],
  installGuideLink: null,
  keyOnly: true,
} as const;

const ROWS: Readonly<Record<ProviderId, Row>> = {
  codex: {
    ...local,
    displayName: 'Codex',
    cliName: 'Codex',
    pickerOrder: 0,
    workspaceEnforcement: 'command-sandbox',
    approvalReviewer: 'approves',
    reportsUsage: true,
    defaultModel: 'gpt-6-luna',
    defaultUsageModel: 'gpt-6-luna',
    skillFolders: ['.agents/skills', '.codex/skills'],
    signInPageEnd: 'callback',
    localCodeSignIn: 'code',
    localOnly: false,
  },
  claude: {
    ...local,
    displayName: 'Claude',
    cliName: 'Claude Code',
    pickerOrder: 1,
    workspaceEnforcement: 'tool-sandbox',
    approvalReviewer: 'approves',
    reportsUsage: true,
    defaultModel: 'claude-sonnet-5',
    defaultUsageModel: 'claude-sonnet-5',
    skillFolders: ['.claude/skills'],
    installGuideLink: 'claude-install',
    signInPageEnd: 'callback',
    localCodeSignIn: 'paste',
    localOnly: false,
  },
  grok: {
    ...local,
    displayName: 'Grok',
    cliName: 'Grok',
    pickerOrder: 2,
    reportsUsage: true,
    skillFolders: ['.agents/skills', '.grok/skills'],
    signInPageEnd: 'page',
    localCodeSignIn: 'code',
    localOnly: false,
  },
  opencode: {
    ...local,
    displayName: 'OpenCode',
    cliName: 'OpenCode',
    pickerOrder: 5,
    reportsUsage: true,
    defaultModel: 'opencode/big-pickle',
    oneTurnAtATime: true,
    skillFolders: ['.agents/skills', '.opencode/skills', '.claude/skills'],
    installGuideLink: 'opencode-install',
    localOnly: false,
  },
  antigravity: {
    ...local,
    displayName: 'Antigravity',
    cliName: 'Antigravity',
    pickerOrder: 4,
    workspaceEnforcement: 'none',
    reportsUsage: true,
    skillFolders: ['.agents/skills'],
    signInPageEnd: 'callback',
  },
  cursor: {
    ...local,
    displayName: 'Cursor',
    cliName: 'Cursor',
    pickerOrder: 3,
    reportsUsage: true,
    skillFolders: ['.agents/skills', '.cursor/skills', '.claude/skills'],
    signInPageEnd: 'page',
    localCodeSignIn: 'link',
  },
  cline: {
    ...local,
    displayName: 'Cline',
    cliName: 'Cline',
    pickerOrder: 6,
    ownProcess: true,
    oneTurnAtATime: true,
    skillFolders: ['.agents/skills', '.cline/skills', '.claude/skills'],
    signInPageEnd: 'page',
    localCodeSignIn: 'code',
  },
  pi: { ...local, displayName: 'pi', cliName: 'pi', pickerOrder: 7, skillFolders: ['.agents/skills', '.pi/skills'] },
  muse: {
    ...local,
    displayName: 'Muse',
    cliName: 'Muse',
    pickerOrder: 8,
    skillFolders: ['.agents/skills'],
    signInPageEnd: 'page',
    localCodeSignIn: 'code',
  },
  inception: { ...keyOnly, displayName: 'Inception', pickerOrder: 11 },
  deepseek: { ...keyOnly, displayName: 'DeepSeek', pickerOrder: 10 },
  openrouter: { ...keyOnly, displayName: 'OpenRouter', pickerOrder: 9 },
  acp: {
    ...local,
    displayName: 'Custom agent',
    cliName: 'Custom agent',
    pickerOrder: 12,
    skillFolders: ['.agents/skills'],
  },
};

const DESCRIPTORS = Object.fromEntries(
  AGENT_PROVIDERS.map((id) => [
    id,
    { id, signInMessage: `error.provider.${id === 'acp' ? 'customAgent' : id}SignIn`, ...ROWS[id] },
  ]),
) as Readonly<Record<ProviderId, AgentProviderDescriptor>>;
export const agentProviderDescriptor = (id: ProviderId): AgentProviderDescriptor => DESCRIPTORS[id];

/** The display name; a provider that only a newer host knows goes by its id. */
export const agentProviderName = (id: ProviderRef): string => (isProviderId(id) ? DESCRIPTORS[id].displayName : id);
export const agentProviderCliName = (id: ProviderId): string => DESCRIPTORS[id].cliName;
export const defaultProviderModel = (id: ProviderId): ModelId | null => DESCRIPTORS[id].defaultModel;
export const defaultUsageModel = (id: ProviderId): ModelId | null => DESCRIPTORS[id].defaultUsageModel;
export const isKeyOnlyProvider = (id: ProviderRef): boolean => isProviderId(id) && DESCRIPTORS[id].keyOnly;
export const isLocalOnlyProvider = (id: ProviderRef): boolean => isProviderId(id) && DESCRIPTORS[id].localOnly;

/** The providers that a person picks from; custom agents have a place of their own. */
export const PICKER_PROVIDERS: readonly ProviderId[] = AGENT_PROVIDERS.filter((id) => id !== 'acp').sort(
  (one, other) => DESCRIPTORS[one].pickerOrder - DESCRIPTORS[other].pickerOrder,
);

const STEERED: readonly ProviderRef[] = ['codex', 'claude', 'grok', 'muse', 'pi', 'inception', 'deepseek', 'openrouter'];
/** Whether a message can go into a turn that runs. Elsewhere it waits for the end. */
export const takesMessagesAtWork = (provider: ProviderRef): boolean => STEERED.includes(provider);
