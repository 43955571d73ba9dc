import { type Accessor, createSignal, onCleanup, type Signal } from 'solid-js';
import { type ChatTarget, chatKey } from '../conversation/model/chat-target.ts';
import { type ChatDraft, type ComposerDraft, EMPTY_DRAFT } from './draft.ts';
import type { ComposerStorage } from './storage/composer-storage.ts';

/** While somebody types, the draft is written this often. */
const SAVE_PAUSE_MS = 250;
/** After the disk refused it. */
const RETRY_MS = 2000;

export interface Drafts {
  /** False for the moment in which they are read. Nobody can write before. */
  readonly areLoaded: Accessor<boolean>;
  readonly whenLoaded: Promise<void>;
  readonly chatOf: (target: ChatTarget) => ChatDraft;
  readonly changeChat: (target: ChatTarget, change: (chat: ChatDraft) => ChatDraft) => void;
  readonly changeDraft: (target: ChatTarget, change: (draft: ComposerDraft) => ComposerDraft) => void;
  /** Shows a chat that somebody else writes to the disk. */
  readonly show: (chat: ChatDraft) => void;
  readonly all: () => readonly ChatDraft[];
}

/** A message that another window took into the composer stays there, and words written here meanwhile wait behind it. */
const withForeignEdit = (chat: ChatDraft, stored: ChatDraft | null): ChatDraft => {
  const edit = stored?.edit ?? null;
  if (edit?.editId === chat.edit?.editId) return chat;
  if (edit === null || chat.edit !== null) return stored ?? { target: chat.target, draft: EMPTY_DRAFT, edit: null };
  return { ...chat, draft: stored?.draft ?? EMPTY_DRAFT, edit: { ...edit, backup: chat.draft } };
};

/** An edit that begins here sets aside what is in the field: also what another window wrote there and this one has not heard of. */
const withNewestWords = (chat: ChatDraft, stored: ChatDraft | null): ChatDraft => {
  if (chat.edit === null || stored?.edit) return chat;
  return { ...chat, edit: { ...chat.edit, backup: stored?.draft ?? EMPTY_DRAFT } };
};

interface DraftsOptions {
  /** Once, until the words of the chat are on the disk after all. */
  readonly onFailure: (target: ChatTarget, failure: unknown) => void;
  readonly onRecovery: (target: ChatTarget) => void;
}

/** What stands in the composers of all chats. It is written in the background, and other windows follow. */
export const createDrafts = (storage: ComposerStorage, { onFailure, onRecovery }: DraftsOptions): Drafts => {
  const chats = new Map<string, Signal<ChatDraft>>();
  const unsaved = new Set<string>();
  const beingSaved = new Set<string>();
  /** Chats in which an edit began or ended here, and nobody else knows yet; with whether there were words that only this window has. */
  const edited = new Map<string, boolean>();
  /** Chats of which the person knows that they are not on the disk. */
  const refused = new Set<string>();
  const [areLoaded, setLoaded] = createSignal(false);

  const signalOf = (target: ChatTarget): Signal<ChatDraft> => {
    const key = chatKey(target);
    const chat = chats.get(key) ?? createSignal<ChatDraft>({ target, draft: EMPTY_DRAFT, edit: null });
    chats.set(key, chat);
    return chat;
  };
  const show = (chat: ChatDraft): void => void signalOf(chat.target)[1](() => chat);

  const saveNow = async (): Promise<void> => {
    const changed = [...unsaved].flatMap((key) => chats.get(key)?.[0]() ?? []);
    const ownEdits = new Map(edited);
    unsaved.clear();
    edited.clear();
    if (changed.length === 0) return;
    for (const { target } of changed) beingSaved.add(chatKey(target));
    try {
      const kept = await storage.saveChats(changed, (chat, stored) => {
        const hadOwnWords = ownEdits.get(chatKey(chat.target));
        if (hadOwnWords === undefined) return withForeignEdit(chat, stored);
        return hadOwnWords ? chat : withNewestWords(chat, stored);
      });
      for (const chat of kept) if (!changed.includes(chat) && !unsaved.has(chatKey(chat.target))) show(chat);
      for (const { target } of changed) if (refused.delete(chatKey(target))) onRecovery(target);
    } catch (failure) {
      for (const [key, hadOwnWords] of ownEdits) edited.set(key, hadOwnWords);
      for (const { target } of changed) {
        const key = chatKey(target);
        unsaved.add(key);
        if (!refused.has(key)) onFailure(target, failure);
        refused.add(key);
      }
    } finally {
      for (const { target } of changed) beingSaved.delete(chatKey(target));
    }
  };
  let saving = false;
  let hasLeft = false;
  const save = async (): Promise<void> => {
    if (saving) return;
    saving = true;
    while (unsaved.size > 0 && !hasLeft) {
      await saveNow();
      await new Promise((resolve) => setTimeout(resolve, refused.size > 0 ? RETRY_MS : SAVE_PAUSE_MS));
    }
    saving = false;
  };

  const changeChat: Drafts['changeChat'] = (target, change) => {
    const [chat] = signalOf(target);
    const before = chat();
    const next = change(before);
    if (next === before) return;
    show(next);
    const key = chatKey(target);
    if (next.edit?.editId !== before.edit?.editId && !edited.has(key)) edited.set(key, unsaved.has(key) || beingSaved.has(key));
    unsaved.add(key);
    void save();
  };

  const load = async (): Promise<void> => {
    try {
      for (const chat of await storage.readChats()) show(chat);
    } catch (failure) {
      reportError(failure);
    }
    setLoaded(true);
  };
  const whenLoaded = load();
  storage.onForeignChange(async (change) => {
    if (change === 'sends') return;
    for (const key of change.chats) {
      const stored = await storage.readChat(key);
      const shown = chats.get(key)?.[0]();
      // What is written here right now is newer.
      if (unsaved.has(key)) continue;
      if (stored) show(stored);
      else if (shown) show({ ...shown, draft: EMPTY_DRAFT, edit: null });
    }
  });

  const leave = (): void => void saveNow();
  addEventListener('pagehide', leave);
  onCleanup(() => {
    removeEventListener('pagehide', leave);
    leave();
    hasLeft = true;
  });

  return {
    areLoaded,
    whenLoaded,
    chatOf: (target) => signalOf(target)[0](),
    changeChat,
    changeDraft: (target, change) => changeChat(target, (chat) => ({ ...chat, draft: change(chat.draft) })),
    show,
    all: () => [...chats.values()].map(([chat]) => chat()),
  };
};
