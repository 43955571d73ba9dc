/** What a running turn did so far, as the chat shows it until the turn ends and its stored trace takes over. */
import type { TurnProgressStep } from '@tevu/contracts/turn-records';

export interface TurnStepLine {
  readonly id: string;
  readonly text: string;
  /** In milliseconds. */
  readonly at: number;
  readonly tool?: ToolStepLine;
}
export interface ToolStepLine extends Omit<TurnProgressStep, 'completed' | 'failed'> {
  readonly running: boolean;
  readonly failed: boolean;
  readonly endedAt?: number;
}
export type TurnStepLines = ReadonlyMap<string, readonly TurnStepLine[]>;

const LINE_LIMIT = 500;
const TURN_LIMIT = 50;

/** Makes the turn the newest one, and lets the oldest go. */
const withLines = (lines: TurnStepLines, turnId: string, own: readonly TurnStepLine[]): TurnStepLines => {
  const next = new Map(lines);
  next.delete(turnId);
  next.set(turnId, own);
  for (const oldest of next.keys()) {
    if (next.size <= TURN_LIMIT) break;
    next.delete(oldest);
  }
  return next;
};
const withLine = (lines: TurnStepLines, turnId: string, line: TurnStepLine): TurnStepLines => {
  const own = lines.get(turnId) ?? [];
  return withLines(lines, turnId, own.length < LINE_LIMIT ? [...own, line] : own);
};

/** Adds what the agent says that it does. */
export const appendTurnStepLine = (
  lines: TurnStepLines,
  turnId: string,
  text: string,
  at: number = Date.now(),
): TurnStepLines => {
  const own = lines.get(turnId) ?? [];
  if (text.trim() === '' || own.at(-1)?.text === text) return lines;
  return withLine(lines, turnId, { id: `${turnId}:${own.length}`, text, at });
};

/** Adds a tool step, or changes the line that it has: one step is one line from its start to its end. */
export const applyTurnStep = (
  lines: TurnStepLines,
  turnId: string,
  { completed, failed, ...step }: TurnProgressStep,
  at: number = Date.now(),
): TurnStepLines => {
  const tool = { ...step, running: !completed, failed: failed === true, ...(completed && { endedAt: at }) };
  const own = lines.get(turnId) ?? [];
  const index = own.findIndex((line) => line.tool?.itemId === step.itemId);
  const known = own[index];
  if (!known) return withLine(lines, turnId, { id: step.itemId, text: step.itemId, at, tool });
  return new Map(lines).set(turnId, own.with(index, { ...known, tool: { ...known.tool, ...tool } }));
};
