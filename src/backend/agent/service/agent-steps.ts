import type { Effect } from 'effect';

type Step = Effect.Effect<unknown, { readonly cause?: unknown }>;

/**
 * What other areas do when the agent service opens and starts, and when an agent is deleted or copied. An area adds its steps
 * when it is connected, and they run in the order in which they were added.
 */
export interface AgentSteps {
  /** The mail can be read and no page is there yet. A step that fails is logged. */
  readonly open: Step[];
  /** The agent programs were started. A step that fails is logged. */
  readonly start: Step[];
  /** Before the agent itself goes. A step that fails keeps the agent, so that its deletion can be asked for again. */
  readonly removal: ((agentId: string) => Step)[];
  /** Before anybody sees the copy. A step that fails takes the copy back. */
  readonly duplication: ((sourceId: string, copyId: string) => Step)[];
}

export const agentSteps = (): AgentSteps => ({ open: [], start: [], removal: [], duplication: [] });
