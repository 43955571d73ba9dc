import { createRoot } from 'solid-js';
import { afterEach, expect, it, vi } from 'vitest';
import { EMPTY_DRAFT, type QueueEdit } from './draft.ts';
import { createDrafts, type Drafts } from './drafts.ts';
import { openComposerStorage } from './storage/composer-storage.ts';

const target = { serverId: 'local', agentId: 'ann' };
const edit: QueueEdit = {
  deliveryId: 'delivery',
  editId: 'edit',
  originalAttachmentIds: [],
  backup: EMPTY_DRAFT,
  isSaving: false,
  isLost: false,
};

const ends: (() => void)[] = [];
const openWindow = async (): Promise<Drafts> => {
  const storage = openComposerStorage();
  const drafts = createRoot((dispose) => {
    ends.push(() => {
      dispose();
      storage.close();
    });
    return createDrafts(storage, (_target, failure) => {
      throw failure;
    });
  });
  await drafts.whenLoaded;
  return drafts;
};
const textsOf = (drafts: Drafts) => {
  const chat = drafts.chatOf(target);
  return [chat.draft.text, chat.edit?.backup.text];
};
const write = (drafts: Drafts, text: string): void => drafts.changeDraft(target, (draft) => ({ ...draft, text }));

afterEach(async () => {
  for (const end of ends.splice(0)) end();
  const storage = openComposerStorage();
  await storage.saveChats([{ target, draft: EMPTY_DRAFT, edit: null }], (chat) => chat);
  storage.close();
});

it('keeps the words of one window and the edit that another one begins at the same moment', async () => {
  const [one, other] = [await openWindow(), await openWindow()];
  write(one, 'half');
  await vi.waitFor(() => expect(textsOf(other)).toEqual(['half', undefined]));
  write(one, 'half written');
  other.changeChat(target, (chat) => ({
    ...chat,
    draft: { ...EMPTY_DRAFT, text: 'later' },
    edit: { ...edit, backup: chat.draft },
  }));
  for (const drafts of [one, other]) await vi.waitFor(() => expect(textsOf(drafts)).toEqual(['later', 'half written']));

  write(one, 'later today');
  other.changeChat(target, (chat) => ({ ...chat, draft: chat.edit?.backup ?? EMPTY_DRAFT, edit: null }));
  for (const drafts of [one, other]) await vi.waitFor(() => expect(textsOf(drafts)).toEqual(['half written', undefined]));
  expect(textsOf(await openWindow())).toEqual(['half written', undefined]);
});
