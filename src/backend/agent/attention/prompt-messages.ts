import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { AgentPromptQuestion, AgentPromptResolution, QuestionAutoPick } from '@tevu/contracts/prompts';
import { type ConversationUiBlock, normalizeConversationUiBlock, type UiBlockState } from '@tevu/contracts/ui-block-state';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { questionPromptText } from './questions.ts';
import type { AttentionPlace } from './waiting-items.ts';

export interface PromptPlace extends AttentionPlace {
  readonly requestId: string;
  readonly questions: readonly AgentPromptQuestion[];
}

type OpenPrompt = ConversationMessage & { questionPrompt: NonNullable<ConversationMessage['questionPrompt']> };

const messageId = ({ turnId, requestId }: PromptPlace): string => `question-prompt:${turnId}:${requestId}`;
const detailOf = ({ turnId, requestId }: PromptPlace) => ({ turnId, requestId });

const endedBlock = (block: ConversationUiBlock, state: UiBlockState): ConversationUiBlock =>
  normalizeConversationUiBlock({ ...block, state }) ?? {
    ...block,
    state: { status: state.status === 'answered' ? 'closed' : state.status },
  };

/** Every question stands in its chat, where its answer joins it: it is there after a restart too. */
export class PromptMessages {
  readonly #conversations: Pick<ConversationRuntime, 'change' | 'addStoredMessage'>;

  constructor(conversations: Pick<ConversationRuntime, 'change' | 'addStoredMessage'>) {
    this.#conversations = conversations;
  }

  add(
    prompt: PromptPlace,
    { uiBlock, automaticChoice }: { uiBlock?: ConversationUiBlock; automaticChoice?: QuestionAutoPick },
  ): void {
    const { requestId, turnId, questions } = prompt;
    this.#conversations.change(prompt, { type: 'prompt.requested', detail: detailOf(prompt) }, ({ messages }) => {
      messages.push({
        id: messageId(prompt),
        turnId,
        author: 'assistant',
        source: 'assistant',
        text: questionPromptText(questions),
        createdAt: new Date().toISOString(),
        status: 'completed',
        itemType: 'question_prompt',
        questionPrompt: { requestId, questions: [...questions], resolution: null, ...(automaticChoice && { automaticChoice }) },
        ...(uiBlock && { uiBlock }),
      });
    });
  }

  /** The first resolution stays. A choice that the application made for the person stays with it. */
  resolve(
    prompt: PromptPlace,
    resolution: AgentPromptResolution,
    { state, automaticChoice }: { state?: UiBlockState | undefined; automaticChoice?: QuestionAutoPick | undefined } = {},
  ): void {
    const detail = { ...detailOf(prompt), status: resolution.status };
    this.#change(prompt, { type: 'prompt.resolved', detail }, (message) => {
      const { requestId, questions } = message.questionPrompt;
      message.questionPrompt = { requestId, questions, resolution, ...(automaticChoice && { automaticChoice }) };
      message.text = questionPromptText(questions, resolution);
      if (message.uiBlock && state) message.uiBlock = endedBlock(message.uiBlock, state);
    });
  }

  /** Null takes the countdown away. */
  showCountdown(prompt: PromptPlace, automaticChoice: QuestionAutoPick | null): void {
    this.#change(prompt, { type: 'prompt.auto-pick', detail: detailOf(prompt) }, (message) => {
      const { requestId, questions, resolution } = message.questionPrompt;
      message.questionPrompt = { requestId, questions, resolution, ...(automaticChoice && { automaticChoice }) };
    });
  }

  #change(prompt: PromptPlace, event: { type: string; detail: object }, work: (message: OpenPrompt) => void): void {
    this.#conversations.change(prompt, { ...event, detail: { ...event.detail } }, (snapshot) => {
      const message = this.#conversations.addStoredMessage(snapshot, messageId(prompt));
      if (message?.questionPrompt?.resolution === null) work(message as OpenPrompt);
    });
  }
}
