import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Effect } from 'effect';
import { expect, test } from 'vitest';
import { eventually } from '../../../../tests/support/eventually.ts';
import { AttachmentFiles } from '../../attachments/attachment-files.ts';
import { GeneratedAttachments } from '../../attachments/generated-attachments.ts';
import { type ImageGeneration, noImages } from '../../neighbours/image-generation.ts';
import type { ProviderTurnStatus } from '../../providers/clients/contract.ts';
import { temporaryTurns } from '../turns/testing/temporary-turns.ts';
import { ImageGenerations } from './image-generations.ts';

const PNG = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('the pictures that a program makes stand in the chat, and one that did not come says why', async () => {
  let images: ImageGeneration = noImages;
  const late: ImageGeneration = {
    handleItem: (...told) => images.handleItem(...told),
    waitForOperations: (...turn) => images.waitForOperations(...turn),
  };
  const { box, conversations, emitted, program, turns } = await temporaryTurns(['ann'], { images: late });
  const { database, mailbox } = box;
  const generated = new GeneratedAttachments({
    files: new AttachmentFiles({ folder: join(database.userDataPath, 'Transfers') }),
    agentFiles: { openForAgent: () => Effect.die('No file is named.') },
    mailbox,
    conversations: conversations.runtime,
  });
  images = new ImageGenerations({ conversations: conversations.runtime, generated });
  const savedPath = join(database.userDataPath, 'saved.png');
  await writeFile(savedPath, Buffer.from(PNG, 'base64'));

  const make = async (items: readonly object[], status: ProviderTurnStatus, isCompleted = true) => {
    program.play = (turn) => {
      const { threadId, turnId } = turn;
      for (const [index, more] of items.entries()) {
        const item = { type: 'imageGeneration', id: `${turnId}-${index}`, revisedPrompt: 'A red dot', ...more };
        for (const method of isCompleted ? (['item/started', 'item/completed'] as const) : (['item/started'] as const)) {
          turns.lifecycle.handleNotification({ method, params: { threadId, turnId, item } }, program.client);
        }
      }
      turn.end(status);
    };
    const ended = emitted('turn-completed').length;
    box.say('ann', 'Paint');
    turns.drain.scheduleDrain('ann');
    await eventually(() => expect(emitted('turn-completed')).toHaveLength(ended + 1));
    return conversations.runtime
      .ensureSnapshot('ann')
      .messages.slice(-items.length)
      .map(({ status: ending, attachments = [], imageGeneration }) => [
        ending,
        attachments.map(({ name }) => name),
        imageGeneration?.error,
      ]);
  };
  expect(await make([{ result: PNG }, { savedPath }, { result: 'bm90IGEgcGljdHVyZQ==' }], 'completed')).toEqual([
    ['completed', ['image.png'], null],
    ['completed', ['saved.png'], null],
    ['failed', [], 'Image generation did not return an image.'],
  ]);
  expect(await make([{}], 'interrupted', false)).toEqual([['interrupted', [], 'Image generation was interrupted.']]);
});
