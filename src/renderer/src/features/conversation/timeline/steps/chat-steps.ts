import { type Accessor, createMemo } from 'solid-js';
import { conversationPort } from '../../../../ports.ts';
import { useServers } from '../../../servers/servers-context.tsx';
import { useAgents } from '../../../workspace/agents-context.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import { useTurns } from '../../turns-context.tsx';
import type { ReadStepDetail } from './step-detail.tsx';
import { factsOf, isSameSteps, rowsByTurn, stepsOf, type TurnFacts, type TurnStep } from './turn-steps.ts';

const NO_STEPS: readonly TurnStep[] = [];
/** A program does not always tell how a step ended, but nothing outlives its turn. */
const endedStep = (step: TurnStep): TurnStep =>
  step.kind === 'tool' && step.status === 'running' ? { ...step, status: 'done' } : step;

/** What the agent did in each turn of a chat, for the places where the chat shows it. */
export const createChatSteps = (
  agentId: string | undefined,
  threadId: Accessor<string | null>,
  messages: Accessor<readonly AgentMessage[]>,
) => {
  const turns = useTurns();
  const serverId = useServers().activeServerId()!;
  const { agentOf } = useAgents();
  const byTurn = createMemo(() => rowsByTurn(messages()));
  const activeTurn = createMemo(() => (agentId === undefined ? undefined : turns.activeTurns[agentId]));
  const isAnswer = ({ id, turnId }: AgentMessage): boolean =>
    turnId !== undefined && turnId !== activeTurn() && byTurn().get(turnId)?.answer?.id === id;

  return {
    /** Above the first answer of a turn that has ended. Make a memo of it. */
    stepsAbove: (row: AgentMessage): readonly TurnStep[] => {
      const turn = byTurn().get(row.turnId ?? '');
      return turn && isAnswer(row) ? stepsOf(turn, turns.stepLines[row.turnId!]).map(endedStep) : NO_STEPS;
    },
    factsAbove: (row: AgentMessage): TurnFacts | undefined => {
      const turn = byTurn().get(row.turnId ?? '');
      return turn && isAnswer(row) ? factsOf(turn, turns.stepLines[row.turnId!]) : undefined;
    },
    /** Of the running turn, until it has begun to answer. */
    activeSteps: createMemo(
      () => {
        const turnId = activeTurn();
        const turn = byTurn().get(turnId ?? '');
        if (turnId === undefined || turn?.answer) return NO_STEPS;
        return stepsOf(turn ?? { startedAt: '' }, turns.stepLines[turnId]);
      },
      NO_STEPS,
      { equals: isSameSteps },
    ),
    /** Of a turn that has no answer to stand above. */
    stepsOfTurn: (turnId: string | undefined): readonly TurnStep[] => {
      const turn = byTurn().get(turnId ?? '');
      return turn ? stepsOf(turn, turns.stepLines[turnId!]) : NO_STEPS;
    },
    /** Below the last words of a turn that was interrupted. */
    isInterruptedAt: (row: AgentMessage): boolean => {
      const turn = byTurn().get(row.turnId ?? '');
      return turn ? turn.isInterrupted === true && turn.last?.id === row.id : row.status === 'interrupted';
    },
    hasAnswer: (turnId: string | undefined): boolean => byTurn().get(turnId ?? '')?.answer !== undefined,
    /** The model that a finished turn ran on. */
    modelOf: (turnId: string | undefined): string | undefined => byTurn().get(turnId ?? '')?.trace?.model,
    /** Its turn goes on, or it grows. */
    isRunning: ({ streaming, turnId }: AgentMessage): boolean =>
      streaming === true || (turnId !== undefined && turnId === activeTurn()),
    /** When a turn began, in milliseconds. */
    startOf: (turnId: string): number => Date.parse(byTurn().get(turnId)?.startedAt ?? '') || Date.now(),
    agentName: (id: string): string => agentOf(id)?.name ?? '',
    detailReader: (turnId: string | undefined): ReadStepDetail | undefined => {
      const thread = threadId();
      if (agentId === undefined || turnId === undefined || thread === null) return undefined;
      return (itemId) => conversationPort().agent.readTurnStepDetail({ agentId, threadId: thread, turnId, itemId }, serverId);
    },
  };
};
export type ChatSteps = ReturnType<typeof createChatSteps>;
