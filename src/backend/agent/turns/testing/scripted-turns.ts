/** Turns with little around them, for tests and measurements. */
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import type { ConversationAgents } from '../../../conversations/agents.ts';
import { type Conversations, createConversations } from '../../../conversations/conversations.ts';
import type { DatabaseCore } from '../../../database/database-core.ts';
import type { MailboxStore } from '../../../mailbox/mailbox-store.ts';
import { noRoutines } from '../../../neighbours/routines.ts';
import type { PromptTexts, ToolSteps } from '../collaborators.ts';
import { Turns, type TurnsOptions } from '../turns.ts';
import { noNeighbours } from './no-neighbours.ts';
import type { ScriptedProgram } from './scripted-program.ts';

/** Texts as short as they can be. */
const prompts: PromptTexts = {
  // A message `hello` from Ben reads `Ben: hello`, so a test can compare whole prompts.
  teammatePrompt: ({ text }, senderName) => `${senderName}: ${text}`,
  currentTeammatePrompts: () => null,
  displayMessageReferences: (text) => text,
  untrustedQuotePrompt: (_quote, request) => request,
  taskResultPrompt: (_result, answer) => answer,
  // Joins all inputs into one text, a line for each: `a` and `b` become one item with two lines.
  // Items that are not text are dropped.
  combinedPromptInput: (inputs) => [
    {
      type: 'text',
      text: inputs
        .flat()
        .flatMap((item) => (item.type === 'text' ? item.text : []))
        .join('\n'),
    },
  ],
  renderHandoffMessage: ({ author, text }) => `${author}: ${text}`,
};

/**
 * Only `commandExecution` items count as tool steps. For the command `ls` the progress reads `Runs
 * ls` and the target is `ls`.
 */
const steps: ToolSteps = {
  isToolItem: ({ type }) => type === 'commandExecution',
  toolFailed: ({ status }) => status === 'failed',
  toolProgressText: ({ command }) => `Runs ${command}`,
  toolStepInfo: ({ command }) => ({ action: 'command', toolName: 'shell', target: String(command) }),
  toolTraceDetail: ({ command }) => ({ command: String(command), recipientAgentIds: null, tool: null, detail: null }),
};

/**
 * A full agent from its id alone. `more` is spread last, so it wins over each default.
 */
export const agentRecord = (id: string, more: Partial<AgentSummary> = {}): AgentSummary => ({
  id,
  name: id,
  title: '',
  description: '',
  notifications: true,
  provider: 'claude',
  model: 'claude-sonnet-5',
  reasoningEffort: 'medium',
  threadId: null,
  workspacePath: '/workspace',
  preview: '',
  updatedAt: null,
  avatarSeed: id,
  avatarHue: null,
  avatarUrl: null,
  ...more,
});

/** The part of the provider runtime, over a scripted program. */
export const providersOf = (program: () => ScriptedProgram): TurnsOptions['providers'] => ({
  // Readiness follows the newest client. A client that does not run counts as recovering, never as
  // gone for good.
  isReady: () => program().client.running,
  isRecovering: () => !program().client.running,
  isReplacingCli: () => false,
  // The client is looked up when the effect runs, not when it is made, so a restart in between
  // yields the new one.
  ensureClientForAgent: () => Effect.sync(() => program().client),
  clientForAgent: () => program().client,
  historyClientForAgent: () => program().client,
  agentClientCurrent: () => true,
  models: { current: [] },
  modelRecoveryPaused: () => false,
  modelUnreachable: () => {},
  modelReachable: () => {},
});

/**
 * What a caller must bring. Database and mailbox should belong together, since conversations and
 * turns are built on both.
 */
export interface ScriptedTurnsOptions {
  readonly database: DatabaseCore;
  readonly mailbox: MailboxStore;
  readonly agents: ConversationAgents;
  readonly providers: TurnsOptions['providers'];
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown) => void;
  /**
   * Asked again and again rather than read once, so the caller can change the answer while turns
   * run.
   */
  readonly isStopping?: () => boolean;
  readonly workspacePath?: string;
  /**
   * Replaces whole entries of the turns' options, not parts of them: a `hooks` given here also
   * takes the place of the `emit` and `emitError` above. It does not reach the conversations.
   */
  readonly more?: Partial<TurnsOptions>;
}

/**
 * Only builds the two. The caller recovers stored turns, reports the provider ready and disposes
 * of both at the end.
 */
export const scriptedTurns = (
  options: ScriptedTurnsOptions,
): { readonly conversations: Conversations; readonly turns: Turns } => {
  const {
    database,
    mailbox,
    agents,
    providers,
    emit,
    emitError,
    isStopping = () => false,
    workspacePath = '/workspace',
    more,
  } = options;
  // Made first because the turns take it as an option. Both get the same `emit`, so their events
  // arrive in one stream.
  const conversations = createConversations({
    database,
    agents,
    mailbox,
    hooks: {
      emit,
      emitError,
      // No hold on the queue, no recoveries to link and no prompts from teammates.
      queueHold: () => null,
      linkRecoveries: () => [],
      routines: () => noRoutines,
      teammatePrompts: () => null,
    },
  });
  const turns = new Turns({
    database,
    agents: {
      // Fills the short records of the caller up to full agents. One with provider `codex` keeps
      // it over the default `claude`, while the workspace path comes from the options, even if the
      // record has its own.
      list: () => agents.list().map((agent) => agentRecord(agent.id, { ...agent, workspacePath })),
      ensureThreadIdNow: (agentId) => agents.ensureThreadIdNow(agentId),
      clearSessionSettingReset: () => {},
    },
    mailbox,
    conversations,
    providers,
    attention: { clearForTurn: () => {} },
    backgroundWork: { replace: () => {} },
    prompts,
    steps,
    details: { observe: () => {}, summary: () => ({}), turnEnded: () => {} },
    session: { isServer: false, instructions: async () => ({}), standing: () => [], dynamicTools: () => [] },
    hooks: {
      emit,
      emitError,
      isStopping,
      // Automation and new chats are off, so an agent gets neither unless a test replaces `hooks`.
      agentDefaults: () => ({ allowAutomation: false, allowNewChat: false, quickAcknowledgement: true }),
      approvalMode: () => 'ask',
      teammates: () => [],
      sharedRoot: () => '/shared',
      steerAgentMessage: () => {},
      assertModelServes: () => {},
      startFailed: () => {},
    },
    // Accepts each route. The spreads after it are in order of weight: `noNeighbours` fills the
    // rest, then `more` overrides what it names.
    assertDeliveryRoute: () => {},
    ...noNeighbours,
    ...more,
  });
  return { conversations, turns };
};
