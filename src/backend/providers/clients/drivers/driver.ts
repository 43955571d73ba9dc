/** What the provider runtime must know of a provider: how its program is driven, and how one signs in to it. */
import type { ProviderId } from '@tevu/contracts/agents';
import type { UsageResetOutcome } from '@tevu/contracts/provider-administration';
import type { AgentStatus } from '@tevu/contracts/provider-status';
import type { Effect } from 'effect';
import type { StartProcess } from '../acp/acp-connection.ts';
import type { RunnableAgent } from '../acp/custom-agents-client.ts';
import type { ClaudeTurnContext } from '../claude/claude-client.ts';
import type { AccountReadResult, AgentProviderClient, ProviderClientOperationError } from '../contract.ts';
import type { ModelEndpoint } from '../opencode-endpoints.ts';
import type { LocatedProgram, ProgramProvider } from '../program-detection.ts';
import type { ProviderProcesses } from '../provider-processes.ts';
import type { ServerReads } from '../server-reads.ts';
import type { ToolBridge } from '../tool-bridge.ts';

export type ProviderAccount = AccountReadResult['account'];

/** What the application gives to every client. A driver reads each member when it needs it, since most of them can change. */
export interface ProviderClientContext {
  readonly processes: ProviderProcesses;
  /** Points the program at the folder of an added account; absent for the provider's own sign-in. */
  readonly accountEnvironment?: Readonly<Record<string, string>>;
  /** What to add to an environment for every agent, such as the sign-in to GitHub. */
  readonly agentEnvironment: (base: NodeJS.ProcessEnv) => NodeJS.ProcessEnv;
  /** What commands of agents may not read without full access. Read at each start of a program. */
  readonly closedPlaces: () => readonly string[];
  /** Null unless this computer is a server. */
  readonly serverReads: () => ServerReads | null;
  readonly toolBridge: ToolBridge;
  readonly turnContext: ClaudeTurnContext;
  /** The key that the person saved for a provider. */
  readonly apiKey: (provider: ProviderId) => string | null;
  /** An empty folder, for sessions that only list models. */
  readonly discoveryFolder: (name: string) => string;
  /** Where a client may keep what speeds up the reading of old sessions; it need not be there yet. */
  readonly historyFolder: (name: string) => string;
  /** A file of this one client, which nobody but the person can read. */
  readonly privateFile: (name: string) => string;
  /** How a process is started that is kept to some folders; it throws where this computer cannot confine it. */
  readonly confine: (provider: ProviderId, confinement: Confinement) => StartProcess;
  readonly customAgents: {
    readonly list: () => readonly RunnableAgent[];
    readonly resolve: (agent: RunnableAgent) => Promise<string | null>;
    readonly launchEnvironment: (executable: string) => NodeJS.ProcessEnv;
  };
  /** The model servers that the person added. OpenCode runs their models. */
  readonly modelEndpoints: () => readonly ModelEndpoint[];
}

/** Keeps a whole process to these folders. */
export interface Confinement {
  readonly writableRoots: readonly string[];
}

export interface ProviderDriver {
  readonly id: ProviderId;
  /** Whose program it runs on. Null for the programs that a person added, which the client finds by itself. */
  readonly program: ProgramProvider | null;
  /** A client that is not started. A signed-out program must answer `requiresOpenaiAuth` beside its missing account. */
  readonly createClient: (
    program: LocatedProgram,
    requestTimeoutMs: number,
    context: ProviderClientContext,
    confinement?: Confinement,
  ) => AgentProviderClient;
  /** A client for one generation without tools, where that differs. */
  readonly createProfileClient?: (
    program: LocatedProgram,
    requestTimeoutMs: number,
    context: ProviderClientContext,
  ) => AgentProviderClient;
  /** In the browser, as Codex does it, or through the program itself. */
  readonly signIn: { readonly kind: 'browser' | 'program' };
  /** The account as the status shows it. Null: the program needs none. */
  readonly authState: (account: ProviderAccount) => AgentStatus['auth'];
  /** Throws when agents cannot run on the account. */
  readonly validateAccount?: (account: ProviderAccount) => void;
  /** The file that changes when somebody signs in outside of the application. */
  readonly signInFile?: () => string;
  /** Spends one of the credits with which a person can end a usage limit early. */
  readonly resetUsage?: (client: AgentProviderClient) => Effect.Effect<UsageResetOutcome, ProviderClientOperationError>;
}
