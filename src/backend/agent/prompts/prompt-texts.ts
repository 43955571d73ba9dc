import type { PromptTexts } from '../turns/collaborators.ts';
import { displayMessageReferences, renderHandoffMessage } from './message-references.ts';
import { taskResultPrompt, untrustedQuotePrompt } from './quoted-data.ts';
import { combinedPromptInput, currentTeammatePrompts, teammatePrompt } from './teammate-prompts.ts';

/** What turns write to agent programs. */
export const promptTexts: PromptTexts = {
  teammatePrompt,
  currentTeammatePrompts,
  displayMessageReferences,
  untrustedQuotePrompt,
  taskResultPrompt,
  combinedPromptInput,
  renderHandoffMessage,
};
