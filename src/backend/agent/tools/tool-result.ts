import { withoutSecrets } from '../../core/logging/without-secrets.ts';
import type { ToolResult } from '../../providers/clients/contract.ts';

const textResult = (success: boolean, text: string): ToolResult => ({ success, contentItems: [{ type: 'inputText', text }] });

export const toolResult = (value: unknown): ToolResult => textResult(true, JSON.stringify(withoutSecrets(value)));
/** What a person answered goes to the agent as it is, a secret too: it asked for it. */
export const answerResult = (value: unknown): ToolResult => textResult(true, JSON.stringify(value));
/** For a call that the model can correct: the text says what to correct. */
export const toolFailure = (message: string): ToolResult => textResult(false, withoutSecrets(message));

/** Thrown by a tool for a call that the model can correct. */
export class ToolRefused extends Error {
  override readonly name = 'ToolRefused';
}
