/** How a chat travels with a drag. The type tells what it is while it still moves, when nobody may read the text. */
const TYPE = 'application/x-tevu-chat';
const PREFIX = 'tevu-chat:';

export const carryChat = (transfer: DataTransfer, chatId: string): void => {
  transfer.setData(TYPE, chatId);
  transfer.setData('text/plain', `${PREFIX}${chatId}`);
};
export const carriesChat = (transfer: DataTransfer | null): boolean => transfer?.types.includes(TYPE) === true;
/** Null for anything else; known only once it is dropped. */
export const carriedChat = (transfer: DataTransfer | null): string | null => transfer?.getData(TYPE) || null;
