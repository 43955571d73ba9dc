import type { AttachmentImportEvent } from '@tevu/contracts/attachment-imports';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createSignal, onCleanup } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { type ChatTarget, chatKey } from '../conversation/model/chat-target.ts';
import { createImportSounds } from './attachment-import-sounds.ts';

interface IntakeOptions {
  /** The chat whose composer stands nearest to a place of the page. */
  readonly chatNear: (place: Element | null) => ChatTarget | null;
  /** Files that belong to the chat but to no place in its text. */
  readonly onAttached: (target: ChatTarget, attachments: readonly AttachmentSummary[]) => void;
  readonly onFailure: (target: ChatTarget, message: string) => void;
}
export interface AttachmentIntake {
  /** How many imports run for a chat: nothing is sent meanwhile. */
  readonly importsOf: (target: ChatTarget) => number;
  /** Rejects with what the person should read. */
  readonly importFiles: (target: ChatTarget, files: readonly File[]) => Promise<readonly AttachmentSummary[]>;
}

interface Import {
  readonly target: ChatTarget;
  readonly answer?: PromiseWithResolvers<readonly AttachmentSummary[]>;
}

/**
 * Files on their way into composers. The bridge takes those that a person drops anywhere on the page or chooses in a marked
 * field, and says for each import only that it began and ended; the last gesture says which chat was meant.
 */
export const createAttachmentIntake = ({ chatNear, onAttached, onFailure }: IntakeOptions): AttachmentIntake => {
  const [imports, setImports] = createSignal<ReadonlyMap<string, Import>>(new Map());
  const sounds = createImportSounds();
  let place: Element | null = null;
  let asked: Import | null = null;

  const follow = (event: AttachmentImportEvent): void => {
    const { requestId } = event;
    if (event.type === 'started') {
      const target = chatNear(place);
      const begun = asked ?? (target && { target });
      asked = null;
      if (!begun) return;
      setImports((running) => new Map([...running, [requestId, begun]]));
      sounds.started(requestId);
      return;
    }
    const ended = imports().get(requestId);
    if (!ended) return;
    setImports((running) => new Map([...running].filter(([id]) => id !== requestId)));
    sounds.finished(requestId, event.type === 'completed' ? 'success' : 'error');
    if (event.type === 'completed') {
      if (event.message !== undefined) onFailure(ended.target, event.message);
      if (ended.answer) ended.answer.resolve(event.attachments);
      else onAttached(ended.target, event.attachments);
    } else if (ended.answer) ended.answer.reject(new Error(event.message));
    else onFailure(ended.target, event.message);
  };
  onCleanup(conversationPort().agent.onAttachmentImport(follow));

  const noticePlace = ({ target }: Event): void => {
    place = target instanceof Element ? target : null;
  };
  for (const gesture of ['drop', 'paste', 'change'] as const) {
    addEventListener(gesture, noticePlace, true);
    onCleanup(() => removeEventListener(gesture, noticePlace, true));
  }

  return {
    importsOf: (target) => [...imports().values()].filter((running) => chatKey(running.target) === chatKey(target)).length,
    importFiles: (target, files) => {
      const answer = Promise.withResolvers<readonly AttachmentSummary[]>();
      // The bridge tells of the start before it answers.
      asked = { target, answer };
      void conversationPort().agent.importFiles(files);
      return answer.promise;
    },
  };
};
