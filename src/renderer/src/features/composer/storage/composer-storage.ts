/**
 * What a person must not lose: drafts, edits of waiting messages, and messages on their way. All windows share it. A change
 * counts once its promise has resolved; from then on it outlives a killed browser and a lost power supply.
 */
import { REFUSED, type Rule } from '@tevu/contracts/decoder-kit';
import { answerOf, committed } from '../../../indexed-database.ts';
import { chatKey } from '../../conversation/model/chat-target.ts';
import { type ChatDraft, chatDraftRule, isEmptyDraft } from '../draft.ts';
import { type PendingSend, pendingSendRule } from '../outgoing/pending-send.ts';

const DATABASE = 'tevu:composer';
const CHATS = 'chats';
const SENDS = 'sends';

const open = (): Promise<IDBDatabase> => {
  const request = indexedDB.open(DATABASE, 1);
  request.onupgradeneeded = () => {
    request.result.createObjectStore(CHATS);
    // The generated keys keep the order in which messages were sent, from whichever window.
    request.result.createObjectStore(SENDS, { autoIncrement: true }).createIndex('id', 'clientMessageId', { unique: true });
  };
  return answerOf(request);
};

/** On a full disk the browser closes the connection for good, and the next use needs a new one. */
const createConnection = () => {
  let current: Promise<IDBDatabase> | null = null;
  const connect = (): Promise<IDBDatabase> => {
    current ??= open();
    const opening = current;
    const forget = (): void => {
      if (current === opening) current = null;
    };
    opening.then((database) => database.addEventListener('close', forget), forget);
    return opening;
  };
  return {
    /** `use` begins with its transaction: nothing has happened yet when that fails. */
    use: async <Value>(use: (database: IDBDatabase) => Promise<Value>): Promise<Value> => {
      try {
        return await use(await connect());
      } catch (failure) {
        if (!(failure instanceof DOMException && failure.name === 'InvalidStateError')) throw failure;
        current = null;
        return use(await connect());
      }
    },
    close: (): void => {
      current?.then((database) => database.close()).catch(() => {});
      current = Promise.reject(new Error('The window has closed.'));
      current.catch(() => {});
    },
  };
};

/** A damaged record costs nothing but itself. */
const readable = <Value>(rule: Rule<Value>, values: readonly unknown[]): Value[] =>
  values.flatMap((value) => {
    const read = rule.read(value);
    return read === REFUSED ? [] : [read];
  });
const readableSend = (value: unknown): PendingSend | undefined => readable(pendingSendRule, [value])[0];

type Change = { readonly chats: readonly string[] } | 'sends';

export interface ComposerStorage {
  readonly readChats: () => Promise<ChatDraft[]>;
  /** Null for a chat of which nothing is kept. */
  readonly readChat: (key: string) => Promise<ChatDraft | null>;
  /** Keeps what `merge` makes of each chat and its newest record, and answers that. */
  readonly saveChats: (
    chats: readonly ChatDraft[],
    merge: (chat: ChatDraft, stored: ChatDraft | null) => ChatDraft,
  ) => Promise<readonly ChatDraft[]>;
  /** Oldest first. */
  readonly readSends: () => Promise<PendingSend[]>;
  /** The message leaves the composer and joins those on their way: both or neither. */
  readonly addSend: (send: PendingSend, chat: ChatDraft | null) => Promise<void>;
  /** Answers the new record; null when it is gone, or the change (which gets the newest record) answers null to remove it. */
  readonly changeSend: (id: string, change: (send: PendingSend) => PendingSend | null) => Promise<PendingSend | null>;
  /** The other way round, when `mayLeave` agrees: it leaves those on their way, and its chat becomes what `chatWith` answers. */
  readonly takeSend: (
    id: string,
    mayLeave: (send: PendingSend) => boolean,
    chatWith: (send: PendingSend) => ChatDraft | null,
  ) => Promise<PendingSend | null>;
  /** Told of what other windows changed. */
  readonly onForeignChange: (listener: (change: Change) => void) => void;
  readonly close: () => void;
}

export const openComposerStorage = (): ComposerStorage => {
  const connection = createConnection();
  const channel = new BroadcastChannel(DATABASE);
  let isClosed = false;
  const tell = (change: Change): void => {
    if (!isClosed) channel.postMessage(change);
  };

  const write = async (stores: string | string[], change: (transaction: IDBTransaction) => void, told: Change): Promise<void> => {
    await connection.use((database) => {
      const transaction = database.transaction(stores, 'readwrite', { durability: 'strict' });
      const end = committed(transaction);
      change(transaction);
      return end;
    });
    tell(told);
  };
  const read = <Value>(store: string, request: (store: IDBObjectStore) => IDBRequest<Value>): Promise<Value> =>
    connection.use((database) => answerOf(request(database.transaction(store).objectStore(store))));

  const putChat = (transaction: IDBTransaction, chat: ChatDraft): void => {
    const { target, draft, edit } = chat;
    const store = transaction.objectStore(CHATS);
    if (isEmptyDraft(draft) && draft.replyToMessageId === null && draft.text === '' && edit === null)
      store.delete(chatKey(target));
    else store.put(chat, chatKey(target));
  };

  const tellChat = (chat: ChatDraft | null): void => {
    if (chat) tell({ chats: [chatKey(chat.target)] });
  };

  return {
    readChats: async () => readable(chatDraftRule, await read(CHATS, (store) => store.getAll())),
    readChat: async (key) => readable(chatDraftRule, [await read(CHATS, (store) => store.get(key))])[0] ?? null,
    saveChats: async (chats, merge) => {
      const kept: ChatDraft[] = [];
      await write(
        CHATS,
        (transaction) => {
          for (const chat of chats) {
            const request = transaction.objectStore(CHATS).get(chatKey(chat.target));
            request.onsuccess = () => {
              const merged = merge(chat, readable(chatDraftRule, [request.result])[0] ?? null);
              putChat(transaction, merged);
              kept.push(merged);
            };
          }
        },
        { chats: chats.map(({ target }) => chatKey(target)) },
      );
      return kept;
    },

    readSends: async () => readable(pendingSendRule, await read(SENDS, (store) => store.getAll())),
    addSend: async (send, chat) => {
      await write(
        [CHATS, SENDS],
        (transaction) => {
          transaction.objectStore(SENDS).add(send);
          if (chat) putChat(transaction, chat);
        },
        'sends',
      );
      tellChat(chat);
    },
    changeSend: async (id, change) => {
      let changed: PendingSend | null = null;
      await write(
        SENDS,
        (transaction) => {
          const request = transaction.objectStore(SENDS).index('id').openCursor(id);
          request.onsuccess = () => {
            const cursor = request.result;
            const send = readableSend(cursor?.value);
            if (!cursor || !send) return;
            changed = change(send);
            if (changed === null) cursor.delete();
            else if (changed !== send) cursor.update(changed);
          };
        },
        'sends',
      );
      return changed;
    },

    takeSend: async (id, mayLeave, chatWith) => {
      let taken: PendingSend | null = null;
      let chat: ChatDraft | null = null;
      await write(
        [CHATS, SENDS],
        (transaction) => {
          const request = transaction.objectStore(SENDS).index('id').openCursor(id);
          request.onsuccess = () => {
            const cursor = request.result;
            const send = readableSend(cursor?.value);
            if (!cursor || !send || !mayLeave(send)) return;
            taken = send;
            chat = chatWith(send);
            cursor.delete();
            if (chat) putChat(transaction, chat);
          };
        },
        'sends',
      );
      tellChat(chat);
      return taken;
    },

    onForeignChange: (listener) => channel.addEventListener('message', ({ data }: MessageEvent<Change>) => listener(data)),
    close: () => {
      isClosed = true;
      channel.close();
      connection.close();
    },
  };
};
