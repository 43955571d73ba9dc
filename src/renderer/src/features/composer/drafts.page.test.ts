/*
 * Runs the drafts store against the page's IndexedDB and BroadcastChannel, where several stores in
 * one page act as several windows. Saving and following happen in the background, so the tests
 * write in one window and poll until the others, or the disk, show the result. Windows put their
 * teardown into a shared list, which the hook after each test empties before it blanks the stored
 * chats, because all tests use one database.
 */
import { createRoot } from 'solid-js';
import { afterEach, expect, it, vi } from 'vitest';
import { answerOf, committed } from '../../indexed-database.ts';
import { agentChat, type ChatTarget } from '../conversation/model/chat-target.ts';
import { EMPTY_DRAFT, type QueueEdit } from './draft.ts';
import { createDrafts, type Drafts } from './drafts.ts';
import { openComposerStorage } from './storage/composer-storage.ts';

const target = agentChat('local', 'ann');
const edit: QueueEdit = {
  deliveryId: 'delivery',
  editId: 'edit',
  originalAttachmentIds: [],
  backup: EMPTY_DRAFT,
  isSaving: false,
  isLost: false,
};

const ends: (() => void)[] = [];
/**
 * A throw from onFailure makes the background save reject with nobody to catch it, so an
 * unexpected refusal surfaces as an unhandled rejection.
 */
const strict: Parameters<typeof createDrafts>[1] = {
  onFailure: (_target, failure) => {
    throw failure;
  },
  onRecovery: () => {},
};
/**
 * Windows share nothing but the disk and the messages between them. Loading must be over before a
 * test writes, as it shows each stored chat over what is there.
 */
const openWindow = async (options = strict): Promise<Drafts> => {
  const storage = openComposerStorage();
  const drafts = createRoot((dispose) => {
    // Disposal comes first: the store's cleanup starts a last save, which has to reach the storage
    // before it closes.
    ends.push(() => {
      dispose();
      storage.close();
    });
    return createDrafts(storage, options);
  });
  await drafts.whenLoaded;
  return drafts;
};
/**
 * The words in the field, then those an edit set aside; undefined in second place means that no
 * edit is open.
 */
const textsOf = (drafts: Drafts) => {
  const chat = drafts.chatOf(target);
  return [chat.draft.text, chat.edit?.backup.text];
};
const write = (drafts: Drafts, text: string): void => drafts.changeDraft(target, (draft) => ({ ...draft, text }));

afterEach(async () => {
  for (const end of ends.splice(0)) end();
  const storage = openComposerStorage();
  const chats = await storage.readChats();
  // The callback answers the blank chat whatever is stored, so an edit left open goes too.
  await storage.saveChats(
    chats.map((chat) => ({ ...chat, draft: EMPTY_DRAFT, edit: null })),
    (chat) => chat,
  );
  storage.close();
});

it('keeps the words of one window and the edit that another one begins at the same moment', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  write(one, 'half');
  await vi.waitFor(() => expect(textsOf(other)).toEqual(['half', undefined]));
  // Neither change is stored yet. If the edit is saved first, window one finds it, takes over
  // 'later' and puts its own 'half written' into the backup. If window one is first, the other
  // replaces its backup 'half' with the stored 'half written'.
  write(one, 'half written');
  other.changeChat(target, (chat) => ({
    ...chat,
    draft: { ...EMPTY_DRAFT, text: 'later' },
    edit: { ...edit, backup: chat.draft },
  }));
  for (const drafts of [one, other]) await vi.waitFor(() => expect(textsOf(drafts)).toEqual(['later', 'half written']));

  // Ending an edit wins over words typed into it: the stored chat no longer has that edit, so
  // window one gives up 'later today'.
  write(one, 'later today');
  other.changeChat(target, (chat) => ({ ...chat, draft: chat.edit?.backup ?? EMPTY_DRAFT, edit: null }));
  for (const drafts of [one, other]) await vi.waitFor(() => expect(textsOf(drafts)).toEqual(['half written', undefined]));
  expect(textsOf(await openWindow())).toEqual(['half written', undefined]);
});

it('an edit sets aside the newest words of the chat, also those of which its window has not heard', async () => {
  const one = await openWindow();
  write(one, 'half');
  const storage = openComposerStorage();
  ends.push(storage.close);
  const stored = async () => (await storage.readChats()).map(({ draft, edit: open }) => [draft.text, open?.backup.text]);
  await vi.waitFor(async () => expect(await stored()).toEqual([['half', undefined]]));
  // The stub covers the whole page, so it is lifted as soon as the deaf window is open. That
  // window stays at 'half', which it read on loading.
  const listen = vi.spyOn(BroadcastChannel.prototype, 'addEventListener').mockImplementation(() => {});
  const deaf = await openWindow();
  listen.mockRestore();
  write(one, 'half written');
  await vi.waitFor(async () => expect(await stored()).toEqual([['half written', undefined]]));

  deaf.changeChat(target, (chat) => ({
    ...chat,
    draft: { ...EMPTY_DRAFT, text: 'later' },
    edit: { ...edit, backup: chat.draft },
  }));
  // The deaf window learns of 'half written' from its own save, which answers the chat as it was
  // kept.
  for (const drafts of [one, deaf]) await vi.waitFor(() => expect(textsOf(drafts)).toEqual(['later', 'half written']));
});

it('finds what older builds wrote, and keeps every chat of an agent, a channel and a person apart', async () => {
  const storage = openComposerStorage();
  ends.push(storage.close);
  // Opening a database without a version takes it as it is, so the storage must have created its
  // stores before.
  await storage.readChats();
  const database = await answerOf(indexedDB.open('tevu:composer'));
  const transaction = database.transaction(['chats', 'sends'], 'readwrite');
  const older = { serverId: 'local', agentId: 'ann' };
  transaction.objectStore('chats').put({ target: older, draft: { ...EMPTY_DRAFT, text: 'before' }, edit: null }, 'local:ann');
  const clientMessageId = crypto.randomUUID();
  transaction.objectStore('sends').add({
    clientMessageId,
    target: older,
    draft: { ...EMPTY_DRAFT, text: 'on its way' },
    createdAt: new Date().toISOString(),
    state: 'waiting',
    delivery: 'unattempted',
    messageId: null,
    error: null,
    retrySafe: true,
    isForQueue: false,
  });
  await committed(transaction);
  database.close();
  expect((await storage.readSends()).map((send) => [send.target, send.draft.text])).toEqual([[target, 'on its way']]);
  expect(await storage.changeSend(clientMessageId, (send) => ({ ...send, state: 'failed' }))).toMatchObject({ target });
  await storage.changeSend(clientMessageId, () => null);

  const drafts = await openWindow();
  expect(textsOf(drafts)).toEqual(['before', undefined]);
  // The ids repeat on purpose: 'ann' in three kinds of chat, 'draft' under two agents. Keys that
  // ignored kind or agent would merge chats and leave fewer than five.
  const others: ChatTarget[] = [
    { serverId: 'local', kind: 'channel', id: 'ann' },
    { serverId: 'local', kind: 'person', id: 'ann' },
    { serverId: 'local', kind: 'thread', agentId: 'ann', id: 'draft' },
    { serverId: 'local', kind: 'thread', agentId: 'ben', id: 'draft' },
  ];
  for (const [index, chat] of others.entries()) drafts.changeDraft(chat, (draft) => ({ ...draft, text: String(index) }));
  await vi.waitFor(async () => expect(await storage.readChats()).toHaveLength(5));
  const reopened = await openWindow();
  expect([target, ...others].map((chat) => reopened.chatOf(chat).draft.text)).toEqual(['before', '0', '1', '2', '3']);
});

it('keeps what was written while the disk was full, once there is room again', async () => {
  const told: string[] = [];
  const drafts = await openWindow({ onFailure: () => told.push('refused'), onRecovery: () => told.push('kept') });
  // Taken before the spy replaces it, to be put behind the same spy later.
  const { transaction } = IDBDatabase.prototype;
  const full = vi.spyOn(IDBDatabase.prototype, 'transaction').mockImplementation(function (this: IDBDatabase) {
    // What the browser does then: every later use of this connection fails.
    this.close();
    throw new DOMException('No room.', 'QuotaExceededError');
  });
  write(drafts, 'first');
  await vi.waitFor(() => expect(told).toEqual(['refused']));
  write(drafts, 'first and last');
  const attempts = full.mock.calls.length;
  // A retry comes 2000 ms after a refusal, longer than waitFor waits by default.
  await vi.waitFor(() => expect(full.mock.calls.length).toBeGreaterThan(attempts), 5000);
  full.mockImplementation(transaction);
  // One 'refused' although the disk refused repeatedly: a chat is reported once until it recovers.
  await vi.waitFor(() => expect(told).toEqual(['refused', 'kept']), 5000);
  full.mockRestore();
  expect(textsOf(await openWindow())).toEqual(['first and last', undefined]);
});
