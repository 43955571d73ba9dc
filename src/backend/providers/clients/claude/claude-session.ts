/** One open session of Claude: its program runs from turn to turn until the session is closed, or must start with other settings. */
import type { Query } from '@anthropic-ai/claude-agent-sdk';
import { type DynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { TurnItems } from '../turn-items.ts';
import type { AsyncMessageQueue } from './claude-input-queue.ts';
import { type ClaudePlanState, newClaudePlanState } from './claude-plans.ts';
import { type ClaudeSubagentState, newClaudeSubagentState, type ToolCall } from './claude-subagents.ts';

export interface ClaudeThreadConfig {
  readonly cwd: string;
  readonly model: string | null;
  readonly effort: string | null;
  readonly instructions: string;
  readonly directories: readonly string[];
  readonly persistSession: boolean;
  /** One generation without tools. */
  readonly isProfile: boolean;
  readonly isWorkspaceOnly: boolean;
  /** Claude decides itself where the person asked it to. */
  readonly hasReview: boolean;
  /** The person allows everything. */
  readonly hasFullAccess: boolean;
}

const textsIn = (value: unknown): string[] => (Array.isArray(value) ? value.filter(isString) : []);
const filled = (value: unknown): string | null => (isString(value) && value !== '' ? value : null);

export const readThreadConfig = (params: DynamicRecord, isProfile: boolean): ClaudeThreadConfig => {
  const cwd = filled(params.cwd);
  if (cwd === null) throw new Error('A session of Claude needs a folder.');
  return {
    cwd,
    model: filled(params.model),
    effort: filled(params.effort),
    instructions: filled(params.developerInstructions) ?? filled(params.baseInstructions) ?? '',
    directories: [...new Set([cwd, ...textsIn(params.runtimeWorkspaceRoots)])],
    persistSession: params.persistSession !== false && params.ephemeral !== true,
    isProfile,
    isWorkspaceOnly: params.workspaceOnly === true,
    hasReview: params.approvalReview === true,
    hasFullAccess: params.approvalPolicy === 'never',
  };
};

/** With what a turn says anew. */
export const configOfTurn = (config: ClaudeThreadConfig, params: DynamicRecord): ClaudeThreadConfig => ({
  ...config,
  ...('model' in params && { model: filled(params.model) }),
  ...('effort' in params && { effort: filled(params.effort) }),
  ...('workspaceOnly' in params && { isWorkspaceOnly: params.workspaceOnly === true }),
  ...('approvalReview' in params && { hasReview: params.approvalReview === true }),
  ...('approvalPolicy' in params && { hasFullAccess: params.approvalPolicy === 'never' }),
});

export interface ClaudeTurn {
  readonly id: string;
  readonly items: TurnItems;
  readonly calls: Map<string, ToolCall>;
  /** How much had been said when the block began that is being streamed. */
  blockStart: number | null;
  said: string;
  isStopped: boolean;
  failure: string | null;
  /** Fires when the turn ends. */
  readonly over: AbortController;
}

export interface ClaudeThread {
  readonly id: string;
  readonly config: ClaudeThreadConfig;
  readonly input: AsyncMessageQueue;
  readonly query: Query;
  readonly tools: unknown;
  turn: ClaudeTurn | null;
  readonly plan: ClaudePlanState;
  readonly subagents: ClaudeSubagentState;
  /** Since when the background tasks are known, and the turn that left them. */
  readonly backgroundStarted: Map<string, string>;
  readonly backgroundOf: Map<string, string>;
  isCompacting: boolean;
  /** Of the session so far, in dollars. */
  cost: number;
  lastUsedAt: number;
  isClosed: boolean;
}

export const newThreadState = () => ({
  ...{ turn: null, plan: newClaudePlanState(), subagents: newClaudeSubagentState() },
  ...{ backgroundStarted: new Map<string, string>(), backgroundOf: new Map<string, string>() },
  ...{ isCompacting: false, cost: 0, lastUsedAt: Date.now(), isClosed: false },
});
