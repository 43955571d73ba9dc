import { isCalendarDate } from '@tevu/contracts/calendar-date';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import * as z from 'zod';

/** How a model is told of a tool, and what it must pass. */
export interface ToolDefinition<Input extends z.ZodType = z.ZodType> {
  readonly description: string;
  readonly input: Input;
}

/** A tool whose arguments are exactly these fields. */
export const tool = <Shape extends z.ZodRawShape>(description: string, shape: Shape) =>
  ({ description, input: z.strictObject(shape) }) satisfies ToolDefinition;

export const filled = (maximum: number) => z.string().trim().min(1).max(maximum);
export const id = filled(INPUT_LIMITS.identifier);
export const ids = (maximum: number) => z.array(id).min(1).max(maximum);
export const path = filled(INPUT_LIMITS.path);
export const date = z.string().refine(isCalendarDate, 'This is no date.').describe('Such as 2026-01-31.');
