import type { ConversationMessage } from '@tevu/contracts/conversation-message';

/** A picture that its turn left unfinished says so, and one that never came is a failure. Changes the message in place. */
export const markIncompleteImage = (message: ConversationMessage, status: ConversationMessage['status']): void => {
  const { imageGeneration: image, attachments = [] } = message;
  if (image === undefined || (status !== 'interrupted' && attachments.length > 0)) return;
  const error = status === 'interrupted' ? 'Image generation was interrupted.' : 'Image generation did not return an image.';
  message.imageGeneration = { ...image, error: image.error ?? error };
  if (message.status === 'completed') message.status = 'failed';
};
