import type { Effect } from 'effect';
import type { AgentProviderClient, ProgramRequest, ToolResult } from '../../providers/clients/contract.ts';
import type { TevuTools, ToolInput } from './catalogue/catalogue.ts';

/** A call of one of the application's own tools, in a turn that runs. */
export interface ToolCall<Input = unknown> {
  readonly input: Input;
  readonly agentId: string;
  /** The chat in which the agent works. */
  readonly threadId: string;
  readonly turnId: string;
  /** Stays the same when the program repeats the call. */
  readonly callId: string;
  readonly client: AgentProviderClient;
  /** As if the program had called this very tool. */
  readonly request: ProgramRequest;
}

/** Null: somebody else answers the program, once a person did. */
export type ToolAnswer = ToolResult | null;

/** Tools without a handler are not offered. A failure is told to the model, so it says what to correct. */
export type ToolHandlers = {
  readonly [Name in keyof TevuTools]?: (call: ToolCall<ToolInput<Name>>) => ToolAnswer | Effect.Effect<ToolAnswer, unknown>;
};
