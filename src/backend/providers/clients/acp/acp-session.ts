/** One session of the program is one thread of the application, and runs one turn at a time. */
import type { ThreadItem } from '../contract.ts';
import type { ConfiguredSession } from './acp-configuration.ts';

export interface AcpTurn {
  readonly id: string;
  /** Seconds since the epoch. Of two turns of one client, the later one has the later start. */
  readonly startedAt: number;
  itemId: string;
  thoughtItemId: string;
  /** The answer since the last item of it was completed. */
  text: string;
  thought: string;
  thoughtStarted: boolean;
  receivedOutput: boolean;
  reasoned: boolean;
  interruptedAnswer: string | null;
  /** The program told of it inside the turn. */
  providerError: unknown;
  /** Where in the answer the report of a failure begins. */
  sdkFailureAt: number | null;
  readonly answerOptional: boolean;
  readonly messages: ThreadItem[];
  /** The tool calls that run, as they were shown last. */
  readonly toolItems: Map<string, ThreadItem>;
  stopped: boolean;
  /** The person refused a tool. Some programs then report the turn as cancelled. */
  refused: boolean;
  completing: boolean;
  lastActivityAt: number;
  waitingOnUser: number;
  abandoned: boolean;
  reportedCost: number | null;
  /** The program began it by itself. */
  readonly unprompted: boolean;
  textMessageId: string | null;
  textMessageStart: number;
  /** Fires when the turn ends. */
  readonly over: AbortController;
}

export interface AcpThread extends ConfiguredSession {
  readonly cwd: string;
  turn: AcpTurn | null;
  needsResume: boolean;
  readonly computerUse: boolean;
  developerInstructions: string | null;
  /** What the session has been told already. */
  instructionsSent: string | null;
  contextUsed: number | null;
  /** What loading the session again sends. */
  readonly restore: { readonly cwd: string; readonly mcpServers: readonly object[] };
  /** Ends what the session was given: its way to the application's tools. */
  readonly release: () => void;
  backgroundUntil: number;
  backgroundUpdatedAt: string | null;
  backgroundReplay: Promise<void> | null;
  backgroundSkipUntil: number;
  /** Every message and tool call that the chat has shown. */
  readonly shownIds: Set<string>;
}

export const newTurn = (id: string, startedAt: number, given: Pick<AcpTurn, 'unprompted' | 'answerOptional'>): AcpTurn => ({
  ...{ id, startedAt, ...given },
  ...{ itemId: `${id}:assistant`, thoughtItemId: `${id}:thought` },
  ...{ text: '', thought: '', thoughtStarted: false, receivedOutput: false, reasoned: false },
  ...{ interruptedAnswer: null, providerError: null, sdkFailureAt: null },
  ...{ messages: [], toolItems: new Map() },
  ...{ stopped: false, refused: false, completing: false, abandoned: false },
  ...{ lastActivityAt: Date.now(), waitingOnUser: 0, reportedCost: null },
  ...{ textMessageId: null, textMessageStart: 0 },
  over: new AbortController(),
});
