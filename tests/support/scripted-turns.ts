/**
 * What an agent does in a turn, written once for two stand-ins: the scripted Codex program, which the suite runs, and the scripted
 * model server, behind which the real programs are tried by hand.
 */
export type TurnStep =
  /** An answer, streamed word by word. */
  | { readonly say: string; readonly everyMs?: number }
  | { readonly think: string }
  /** A command, which really runs. With a reason the person is asked first. */
  | { readonly run: string; readonly because?: string }
  /** One of the application's own tools. */
  | { readonly call: string; readonly with?: Readonly<Record<string, unknown>> }
  /** Nothing happens any more, until the turn is interrupted. */
  | { readonly stall: true }
  | { readonly fail: string };

export interface TurnScript<Step = TurnStep> {
  /** Words of the message that this turn answers; the first script that fits is taken. Absent: any message. */
  readonly when?: string;
  readonly steps: readonly Step[];
}

/** The steps for a message. One that no script expects is repeated. */
export const stepsFor = <Step>(turns: readonly TurnScript<Step>[], message: string): readonly (Step | TurnStep)[] =>
  turns.find(({ when }) => when === undefined || message.includes(when))?.steps ?? [{ say: `You said: ${message}` }];

/** A text in the pieces in which a model sends it. */
export const words = (text: string): string[] => text.match(/\S+\s*|\s+/g) ?? [];
