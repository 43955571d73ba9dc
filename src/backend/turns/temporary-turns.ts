import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import type { AgentSummary } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { onTestFinished } from 'vitest';
import { type Conversations, createConversations } from '../conversations/conversations.ts';
import { type TemporaryConversations, temporaryConversations } from '../conversations/temporary-conversations.ts';
import { noRoutines } from '../neighbours/routines.ts';
import type { PromptTexts, ToolSteps } from './collaborators.ts';
import { ScriptedProgram } from './scripted-program.ts';
import { Turns, type TurnsOptions } from './turns.ts';

/** Texts as short as they can be. */
const prompts: PromptTexts = {
  teammatePrompt: ({ text }, senderName) => `${senderName}: ${text}`,
  currentTeammatePrompts: () => null,
  displayMessageReferences: (text) => text,
  untrustedQuotePrompt: (_quote, request) => request,
  taskResultPrompt: (_result, answer) => answer,
  combinedPromptInput: (inputs) => [
    { type: 'text', text: inputs.flat().flatMap((item) => (item.type === 'text' ? item.text : [])).join('\n') },
  ],
  renderHandoffMessage: ({ author, text }) => `${author}: ${text}`,
};

const steps: ToolSteps = {
  isToolItem: ({ type }) => type === 'commandExecution',
  toolFailed: ({ status }) => status === 'failed',
  toolProgressText: ({ command }) => `Runs ${command}`,
  toolStepInfo: ({ command }) => ({ action: 'command', toolName: 'shell', target: String(command) }),
  toolTraceDetail: ({ command }) => ({ command: String(command), recipientAgentIds: null, tool: null, detail: null }),
  foldCodexSubagentItem: () => null,
};

export interface TemporaryTurns {
  readonly box: TemporaryConversations;
  readonly program: ScriptedProgram;
  /** The newest run of the application. */
  readonly turns: Turns;
  readonly conversations: Conversations;
  readonly emitted: <Type extends AgentEvent['type']>(type: Type) => AgentEventOf<Type>[];
  readonly errors: string[];
  /** Ends the application in the middle of whatever it does, and starts it on the same files. */
  restart(): Promise<void>;
  /** The program ends, and the runtime starts it again. */
  kill(): void;
  agent(agentId: string): AgentSummary;
}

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

/** The way from a message to its answer over a new database and a scripted program, for one test. */
export const temporaryTurns = async (
  agentIds: readonly string[] = ['ann', 'ben'],
  more: Partial<TurnsOptions> = {},
): Promise<TemporaryTurns> => {
  const box = await temporaryConversations(agentIds);
  const events: AgentEvent[] = [];
  const errors: string[] = [];
  let run = { isOver: false };
  let mailbox = box.mailbox;
  let turns: Turns;
  let conversations: Conversations;

  const program = new ScriptedProgram('claude', (client) => {
    client.on('notification', (notification) => turns?.lifecycle.handleNotification(notification, client));
    client.on('exit', () => turns.clientLost(client));
  });
  const agents = {
    list: () => box.agents.list().map((agent) => agentRecord(agent.id, agent)),
    ensureThreadIdNow: (agentId: string) => box.agents.ensureThreadIdNow(agentId),
    clearSessionSettingReset: () => {},
  };
  const start = () => {
    const own = { isOver: false };
    run = own;
    const emit = (event: AgentEvent) => void (own.isOver || events.push(event));
    const emitError = (code: string) => void (own.isOver || errors.push(code));
    conversations = createConversations({
      database: box.database,
      agents: box.agents,
      mailbox,
      hooks: { emit, emitError, queueHold: () => null, linkRecoveries: () => [], routines: () => noRoutines },
    });
    turns = new Turns({
      database: box.database,
      agents,
      mailbox,
      conversations,
      providers: {
        isReady: () => program.client.running,
        isRecovering: () => !program.client.running,
        isReplacingCli: () => false,
        ensureClientForAgent: () => Effect.sync(() => program.client),
        clientForAgent: () => program.client,
        historyClientForAgent: () => program.client,
        agentClientCurrent: () => true,
        models: { current: [] },
        modelRecoveryPaused: () => false,
        modelUnreachable: () => {},
        modelReachable: () => {},
      },
      attention: { clearForTurn: () => {} },
      backgroundWork: { replace: () => {} },
      prompts,
      steps,
      details: { observe: () => {}, summary: () => ({}), turnEnded: () => {} },
      session: { instructions: async () => ({}), dynamicTools: () => [] },
      hooks: {
        emit,
        emitError,
        isStopping: () => own.isOver,
        agentDefaults: () => ({ allowAutomation: false, allowNewChat: false, quickAcknowledgement: true }),
        approvalMode: () => 'ask',
        sharedRoot: () => '/shared',
      },
      assertDeliveryRoute: () => {},
      ...more,
    });
  };
  start();
  onTestFinished(() => {
    run.isOver = true;
    turns.dispose();
    conversations.dispose();
  });

  return {
    box,
    program,
    errors,
    get turns() {
      return turns;
    },
    get conversations() {
      return conversations;
    },
    agent: (agentId) => agentRecord(agentId, agents.list().find(({ id }) => id === agentId)),
    emitted: <Type extends AgentEvent['type']>(type: Type) =>
      events.filter((event): event is AgentEventOf<Type> => event.type === type),
    kill: () => {
      program.client.die();
      program.restart();
      turns.providerReady('claude');
    },
    restart: async () => {
      run.isOver = true;
      turns.dispose();
      conversations.dispose();
      void program.client.stop().pipe(Effect.runFork);
      for (const turn of [...program.threads.values()].flat()) if (turn.status === 'inProgress') turn.status = 'interrupted';
      mailbox = await box.reopen();
      start();
      turns.recovery.recoverPersistedTurns();
      program.restart();
      turns.providerReady('claude');
    },
  };
};
