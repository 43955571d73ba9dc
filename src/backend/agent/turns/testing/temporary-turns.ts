/*
 * Sets up a whole application for one test, from the mailbox to a scripted program, and lets the
 * test kill the program or restart the application. One program and one list of events last for
 * the whole test, while `start` builds conversations and turns anew for each run. Callbacks and
 * getters look up the current `run`, so they follow a restart.
 */
import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import { Effect } from 'effect';
import { onTestFinished } from 'vitest';
import type { Conversations } from '../../../conversations/conversations.ts';
import { type TemporaryConversations, temporaryConversations } from '../../../conversations/testing/temporary-conversations.ts';
import type { Turns, TurnsOptions } from '../turns.ts';
import { ScriptedProgram } from './scripted-program.ts';
import { providersOf, scriptedTurns } from './scripted-turns.ts';

export interface TemporaryTurns {
  readonly box: TemporaryConversations;
  readonly program: ScriptedProgram;
  /** Of the newest run of the application, as the conversations. */
  readonly turns: Turns;
  readonly conversations: Conversations;
  readonly emitted: <Type extends AgentEvent['type']>(type: Type) => AgentEventOf<Type>[];
  /**
   * Only the codes, without their failures, from all runs together.
   */
  readonly errors: string[];
  /** Ends the application in the middle of whatever it does, and starts it on the same files. */
  restart(): Promise<void>;
  /** The program ends, and the runtime starts it again. */
  kill(): void;
}

/** The way from a message to its answer over a new database and a scripted program, for one test. */
export const temporaryTurns = async (
  agentIds: readonly string[] = ['ann', 'ben'],
  more: Partial<TurnsOptions> = {},
): Promise<TemporaryTurns> => {
  const box = await temporaryConversations(agentIds);
  const events: AgentEvent[] = [];
  const errors: string[] = [];
  // `bind` runs at once, before `run` exists, but only registers listeners. They look up `run`
  // when an event comes, so it reaches the newest run.
  const program = new ScriptedProgram('claude', (client) => {
    client.on('notification', (notification) => run.turns.lifecycle.handleNotification(notification, client));
    client.on('exit', () => run.turns.clientLost(client));
  });
  const start = (mailbox = box.mailbox) => {
    // One flag for each run: what an ended run still emits is dropped and cannot mix with the
    // events of the next.
    const own = { isOver: false };
    const emit = (event: AgentEvent) => void (own.isOver || events.push(event));
    const emitError = (code: string) => void (own.isOver || errors.push(code));
    const { database, agents } = box;
    const isStopping = () => own.isOver;
    const providers = providersOf(() => program);
    const made = scriptedTurns({ database, mailbox, agents, providers, emit, emitError, isStopping, more });
    const end = () => {
      // Set before disposing, so that nothing emitted on the way out is recorded.
      own.isOver = true;
      made.turns.dispose();
      made.conversations.dispose();
    };
    return { ...made, end };
  };
  let run = start();
  // Looks up `run` at the end of the test, so the last run is disposed of and not the first.
  onTestFinished(() => run.end());

  return {
    box,
    program,
    errors,
    // A getter, because `restart` replaces the run. A test that keeps the turns in a variable
    // holds the old ones afterwards.
    get turns() {
      return run.turns;
    },
    get conversations() {
      return run.conversations;
    },
    emitted: <Type extends AgentEvent['type']>(type: Type) =>
      events.filter((event): event is AgentEventOf<Type> => event.type === type),
    kill: () => {
      // The `exit` of the old client calls `clientLost` before the new client exists.
      program.client.die();
      program.restart();
      run.turns.providerReady('claude');
    },
    restart: async () => {
      // The run ends before the program stops, so it cannot react to the turns that break off.
      // Recovery then works on the reopened files before the provider is reported ready and new
      // turns can begin.
      run.end();
      await Effect.runPromise(program.client.stop());
      run = start(await box.reopen());
      run.turns.recovery.recoverPersistedTurns();
      program.restart();
      run.turns.providerReady('claude');
    },
  };
};
