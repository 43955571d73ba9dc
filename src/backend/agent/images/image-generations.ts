import { cutText } from '@tevu/contracts/clip-text';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { attachmentMimeTypeForName } from '@tevu/contracts/ipc-attachments';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import type { FileSource } from '../../attachments/attachment-files.ts';
import type { GeneratedAttachments } from '../../attachments/generated-attachments.ts';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { ImageGeneration } from '../../neighbours/image-generation.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import { markIncompleteImage } from './incomplete-image.ts';

const logger = createTevuLogger('images');

/** How the data of each format begins, as base64. Nothing else may stand in a chat as a picture. */
const FORMATS = [
  ['iVBORw0KGgo', 'png'],
  ['/9j/', 'jpg'],
  ['UklGR', 'webp'],
  ['R0lGOD', 'gif'],
] as const;
const LARGEST_DATA = 64 * 1024 * 1024;

export interface ImageGenerationPorts {
  readonly conversations: ConversationRuntime;
  readonly generated: Pick<GeneratedAttachments, 'add'>;
}

/** The picture as the item carries it, or as the program has stored it; null when there is none. */
export const pictureOf = ({ result, savedPath }: ThreadItem): FileSource | null => {
  if (!isString(result) || result === '') {
    const isPicture = isString(savedPath) && attachmentMimeTypeForName(savedPath).startsWith('image/');
    return isPicture ? { path: savedPath } : null;
  }
  if (result.length > LARGEST_DATA) return null;
  const data = result.startsWith('data:') ? result.slice(result.indexOf(',') + 1) : result;
  const format = FORMATS.find(([beginning]) => data.startsWith(beginning))?.[1];
  return format === undefined ? null : { bytes: Buffer.from(data, 'base64'), name: `image.${format}` };
};

/** Puts the pictures that an agent's program makes in a turn into its chat. */
export class ImageGenerations implements ImageGeneration {
  readonly #ports: ImageGenerationPorts;
  /** By turn: the pictures that are being stored. */
  readonly #operations = new Map<string, Promise<void>[]>();

  constructor(ports: ImageGenerationPorts) {
    this.#ports = ports;
  }

  handleItem(agentId: string, externalThreadId: string, turnId: string, item: ThreadItem, completed: boolean): boolean {
    if (item.type !== 'imageGeneration') return false;
    const threadId = this.#ports.conversations.threads.publicThreadId(externalThreadId) ?? externalThreadId;
    const place = { agentId, threadId };
    this.#show(place, turnId, item);
    if (completed) {
      const key = `${externalThreadId}:${turnId}`;
      this.#operations.set(key, [...(this.#operations.get(key) ?? []), this.#complete(place, turnId, item)]);
    }
    return true;
  }

  waitForOperations(externalThreadId: string, turnId: string): Promise<void> | null {
    const key = `${externalThreadId}:${turnId}`;
    const operations = this.#operations.get(key);
    this.#operations.delete(key);
    return operations === undefined ? null : Promise.all(operations).then(() => {});
  }

  #show(place: { agentId: string; threadId: string }, turnId: string, item: ThreadItem): void {
    const { conversations } = this.#ports;
    const prompt = [item.revisedPrompt, item.prompt].find(isString) ?? null;
    const imageGeneration = {
      prompt: prompt && cutText(prompt, INPUT_LIMITS.messageText),
      resolution: null,
      aspectRatio: null,
      error: errorOf(item),
    };
    conversations.change(place, { type: 'image-generation.changed', detail: { turnId } }, ({ messages }) => {
      const known = messages.find(({ id }) => id === item.id);
      if (known !== undefined) known.imageGeneration = imageGeneration;
      else {
        messages.push({
          id: item.id,
          turnId,
          author: 'assistant',
          text: '',
          createdAt: new Date().toISOString(),
          status: 'streaming',
          itemType: 'image_generation',
          imageGeneration,
        });
      }
    });
  }

  /** Never fails: the message then says that no picture came. */
  #complete(place: { agentId: string; threadId: string }, turnId: string, item: ThreadItem): Promise<void> {
    const { conversations, generated } = this.#ports;
    const event = { type: 'image-generation.completed', detail: { turnId } };
    const end = (messages: readonly ConversationMessage[], attachments: ConversationMessage['attachments'] = []): void => {
      const message = messages.find(({ id }) => id === item.id);
      if (message === undefined) return;
      message.attachments = attachments;
      message.status = 'completed';
      markIncompleteImage(message, 'completed');
    };
    const picture = pictureOf(item);
    const stored =
      picture === null
        ? Effect.fail(new Error('The item holds no picture.'))
        : generated.add(place, [picture], event, ({ messages }, attachments) => end(messages, attachments));
    const without = (failure: unknown) =>
      Effect.sync(() => {
        logger.warn('A picture of an agent program could not be shown.', { agentId: place.agentId }, failure);
        conversations.change(place, event, ({ messages }) => end(messages));
      });
    return Effect.runPromise(Effect.catch(stored, without));
  }
}

const errorOf = ({ failure }: ThreadItem): string | null =>
  isDynamicRecord(failure) && failure.type === 'usageLimitExceeded' ? 'The limit for pictures is reached.' : null;
