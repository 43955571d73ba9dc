/** How a chat travels with a drag. What the drag itself holds can only be read once it is dropped. */
const TYPE = 'application/x-tevu-chat';
const PREFIX = 'tevu-chat:';

let latest: string | null = null;

export const carryChat = (transfer: DataTransfer, chatId: string): void => {
  latest = chatId;
  transfer.setData(TYPE, chatId);
  transfer.setData('text/plain', `${PREFIX}${chatId}`);
};
/** Null for a drag of anything else. */
export const carriedChat = (transfer: DataTransfer | null): string | null => (transfer?.types.includes(TYPE) ? latest : null);
