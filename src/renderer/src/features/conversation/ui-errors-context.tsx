import { errorMessage } from '@tevu/contracts/user-errors';
import { currentText } from '@tevu/ui/text.tsx';
import { createStore, reconcile } from 'solid-js/store';
import { createSimpleContext } from '../../simple-context.tsx';
import { type ChatTarget, chatKey } from './model/chat-target.ts';

export interface FailedRun {
  readonly provider: string;
  readonly model?: string | undefined;
}

/** A failure that a person must see in the chat that it is about. */
export interface UiError {
  readonly id: number;
  readonly message: string;
  /** The failure's own words: English, where they are ours. */
  readonly original: string;
  /** What the agent ran on as it failed. */
  readonly run: FailedRun | null;
  /** What a person can quote to the developers. */
  readonly reference: string | null;
}

/** Newest failures that a chat keeps; more than a few only repeat each other. */
const KEPT = 5;

/** Failures by chat. They outlive a server switch: one that comes late is there when the person returns. */
const uiErrors = createSimpleContext({
  name: 'UiErrors',
  init: () => {
    const [errors, setErrors] = createStore<Record<string, readonly UiError[]>>({});
    let lastId = 0;
    const replace = (key: string, next: readonly UiError[]): void => setErrors(key, reconcile(next, { merge: false }));
    return {
      /** Oldest first. */
      errorsOf: (chat: ChatTarget): readonly UiError[] => errors[chatKey(chat)] ?? [],
      appendUiError: (chat: ChatTarget, failure: unknown, fallback: string, run: FailedRun | null = null): void => {
        const key = chatKey(chat);
        const { message, reference } = currentText().errorDetails(failure, fallback);
        lastId += 1;
        const others = (errors[key] ?? []).filter((error) => error.message !== message);
        replace(
          key,
          [...others, { id: lastId, message, original: errorMessage(failure, ''), run, reference: reference ?? null }].slice(
            -KEPT,
          ),
        );
      },
      /** The person went on. */
      clearUiErrors: (chat: ChatTarget): void => {
        const key = chatKey(chat);
        if (errors[key]?.length) replace(key, []);
      },
      dismissUiError: (chat: ChatTarget, id: number): void => {
        const key = chatKey(chat);
        replace(
          key,
          (errors[key] ?? []).filter((error) => error.id !== id),
        );
      },
    };
  },
});
export const UiErrorsProvider = uiErrors.provider;
export const useUiErrors = uiErrors.use;
