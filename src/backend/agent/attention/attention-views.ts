/** What waits for people, as the runtime snapshot and the local API tell it. */

import { cutText } from '@tevu/contracts/clip-text';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { AgentPromptQuestion, QuestionAutoPick } from '@tevu/contracts/prompts';
import {
  type AgentRuntimeSnapshot,
  RUNTIME_ATTENTION_ITEMS,
  RUNTIME_PATHS,
  RUNTIME_TEXT,
  type RuntimeApproval,
  type RuntimePromptQuestion,
} from '@tevu/contracts/runtime-snapshot';
import type { WaitingApproval } from './approvals.ts';
import type { WaitingPrompt } from './prompts.ts';

export type RuntimeAttention = Pick<
  AgentRuntimeSnapshot,
  'attentionComplete' | 'pendingPrompts' | 'pendingApprovals' | 'pendingBrowserTakeovers'
>;

const HEADER = 80;
const DESCRIPTION = 120;

export const compactRuntimeQuestion = ({
  id,
  header,
  question,
  isSecret,
  multiSelect,
  options,
}: AgentPromptQuestion): RuntimePromptQuestion => ({
  id,
  header: cutText(header, HEADER),
  question: cutText(question, RUNTIME_TEXT),
  isSecret,
  ...(multiSelect && { multiSelect }),
  options:
    options?.map(({ label, description, recommended }) => ({
      label,
      description: cutText(description, DESCRIPTION),
      ...(recommended && { recommended }),
    })) ?? null,
});

/** Whoever sees a cut approval reads the whole one before anything is allowed. */
export const compactRuntimeApproval = (approval: AgentApproval): RuntimeApproval => {
  const { requestId, agentId, threadId, turnId, kind, permissions, mediaCost } = approval;
  let truncated = approval.changes !== undefined;
  const cut = (text: string): string => {
    truncated ||= text.length > RUNTIME_TEXT;
    return cutText(text, RUNTIME_TEXT);
  };
  const cutOrNull = (text: string | null) => (text === null ? null : cut(text));
  const paths = (all: readonly string[]): string[] => {
    truncated ||= all.length > RUNTIME_PATHS;
    return all.slice(0, RUNTIME_PATHS).map(cut);
  };
  const texts = {
    command: cutOrNull(approval.command),
    cwd: cutOrNull(approval.cwd),
    reason: cutOrNull(approval.reason),
    grantRoot: cutOrNull(approval.grantRoot),
    permissions: permissions && {
      fileSystem: { read: paths(permissions.fileSystem.read), write: paths(permissions.fileSystem.write) },
      network: permissions.network,
    },
  };
  return {
    requestId,
    agentId,
    threadId,
    turnId,
    kind: kind as RuntimeApproval['kind'],
    ...texts,
    ...(mediaCost && { mediaCost }),
    truncated,
  };
};

type ShownPrompt = WaitingPrompt & { readonly autoPick: QuestionAutoPick | null };
export const runtimeAttention = (prompts: readonly ShownPrompt[], approvals: readonly AgentApproval[]): RuntimeAttention => {
  const pendingPrompts = prompts
    .slice(0, RUNTIME_ATTENTION_ITEMS)
    .map(({ requestId, agentId, threadId, turnId, questions, autoPick }) => ({
      requestId,
      agentId,
      threadId,
      turnId,
      questions: questions.map(compactRuntimeQuestion),
      ...(autoPick && { autoPick }),
    }));
  return {
    attentionComplete: prompts.length + approvals.length <= RUNTIME_ATTENTION_ITEMS,
    pendingPrompts,
    pendingApprovals: approvals.slice(0, RUNTIME_ATTENTION_ITEMS - pendingPrompts.length).map(compactRuntimeApproval),
    pendingBrowserTakeovers: [],
  };
};

export interface LocalAttention {
  readonly prompts: readonly {
    readonly requestId: string;
    readonly questions: readonly AgentPromptQuestion[];
    readonly requiresTevu: boolean;
  }[];
  readonly approvals: readonly AgentApproval[];
}
export const localAttention = (prompts: readonly WaitingPrompt[], approvals: readonly WaitingApproval[]): LocalAttention => ({
  // A secret is typed into the application only.
  prompts: prompts.map(({ requestId, questions }) => ({
    requestId,
    questions,
    requiresTevu: questions.some(({ isSecret }) => isSecret),
  })),
  approvals: approvals.map(({ approval }) => approval),
});
