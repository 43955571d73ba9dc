/*
 * Carries out movements in the sidebar and announces how they ended. Chats and sections change
 * through an action that is sent to the host and awaited, and the announcement follows only on
 * success. Pinned items change on the spot through the sidebar, without the host. The methods that
 * take a step look up a neighbour among what is shown and hand it to the placing methods, so a
 * step and a drop share one path. Nothing is remembered between moves: the lists are read again
 * through the options.
 */
import type { SidebarLayoutAction } from '@tevu/contracts/sidebar-layout';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import type { ListedChat } from '../workspace/chats/chat-kind.ts';
import {
  appendChatAction,
  type ChatPlace,
  moveChatAction,
  movedOnto,
  moveSectionAction,
  PEOPLE_SECTION,
  type SectionPlace,
} from './chat-groups.ts';
import type { Sidebar } from './sidebar-context.tsx';

/**
 * The lists come as functions because a move needs them at different moments: placeChat reads a
 * section before it sends the action and the shown ids again after the host has answered.
 */
interface ChatMovesOptions {
  readonly sidebar: Sidebar;
  readonly chatOf: (chatId: string) => ListedChat | undefined;
  readonly sectionLabel: (sectionId: string) => string;
  readonly sectionOf: (chatId: string) => string;
  /** All chats of a section, and those that show in it. */
  readonly sectionChatIds: (sectionId: string) => readonly string[];
  readonly shownChatIds: (sectionId: string) => readonly string[];
  readonly shownPinnedIds: () => readonly string[];
  readonly visibleSectionIds: () => readonly string[];
}

/** Every way in which a person moves something in the sidebar. Each says how it went, and never fails. */
export const createChatMoves = (options: ChatMovesOptions) => {
  const { t } = useText();
  const { sidebar, chatOf, sectionLabel, sectionOf, sectionChatIds, shownChatIds, shownPinnedIds, visibleSectionIds } = options;
  const nameOf = (chatId: string): string => chatOf(chatId)?.name ?? '';

  /** True when the host has done it. */
  const send = async (action: SidebarLayoutAction | null): Promise<boolean> => {
    // A null action has nothing to send. The false keeps callers from announcing a move that did
    // not take place.
    if (action === null) return false;
    try {
      await sidebar.applySidebarLayoutAction(action);
      return true;
    } catch (error) {
      // The failure is told here and not thrown on, so callers need nothing but the boolean.
      toast.error(t('sidebar.announce.updateFailed'), { error });
      return false;
    }
  };
  // Positions count from one: an id at index 2 of 5 is announced as 3 of 5. The list must contain
  // the id.
  const announcePlace = (name: string, ids: readonly string[], id: string): void =>
    sidebar.announce(t('sidebar.announce.movedToPosition', { name, position: ids.indexOf(id) + 1, total: ids.length }));
  const announceSection = (chatId: string, sectionId: string): void =>
    sidebar.announce(t('sidebar.announce.movedTo', { name: nameOf(chatId), section: sectionLabel(sectionId) }));

  const placeChat = async (chatId: string, target: ChatPlace): Promise<boolean> => {
    // Asked before the action is sent, because afterwards sectionOf may already name the new
    // section and the move would be announced as one within it.
    const isLeaving = sectionOf(chatId) !== target.sectionId;
    if (!(await send(moveChatAction(chatId, target, sectionChatIds(target.sectionId))))) return false;
    if (isLeaving) announceSection(chatId, target.sectionId);
    else announcePlace(nameOf(chatId), shownChatIds(target.sectionId), chatId);
    return true;
  };
  const appendChat = async (chatId: string, sectionId: string): Promise<boolean> => {
    if (!(await send(appendChatAction(chatId, sectionId)))) return false;
    announceSection(chatId, sectionId);
    return true;
  };
  const placeSection = async (sectionId: string, target: SectionPlace): Promise<boolean> => {
    // The action is built from the order in the layout, while the position announced afterwards
    // counts visible sections.
    if (!(await send(moveSectionAction(sectionId, target, sidebar.sidebarLayout().order)))) return false;
    announcePlace(sectionLabel(sectionId), visibleSectionIds(), sectionId);
    return true;
  };

  // Makes no announcement, so that dropPinned can name the section instead.
  const unpin = (chatId: string): void => sidebar.changePinnedItems((items) => items.filter((item) => item.id !== chatId));

  return {
    placeChat,
    appendChat,
    placeSection,
    moveSection: async (sectionId: string, step: -1 | 1): Promise<void> => {
      const ids = visibleSectionIds();
      const neighbour = ids[ids.indexOf(sectionId) + step];
      // Down means behind the neighbour and up means before it: in a, b, c a step of 1 takes a to
      // the place after b. At either end there is no neighbour and nothing happens.
      if (neighbour) await placeSection(sectionId, { sectionId: neighbour, placement: step < 0 ? 'before' : 'after' });
    },
    /** One place up or down, at the end of a section into the next one that is open. */
    moveChat: async (chatId: string, step: -1 | 1): Promise<void> => {
      const sectionId = sectionOf(chatId);
      // TODO(direct-messages): a person changes places with the next one, which this computer remembers.
      if (sectionId === PEOPLE_SECTION) return;
      const ids = shownChatIds(sectionId);
      const place = ids.indexOf(chatId);
      // Without this a chat that is not shown would count from -1, and a step down would take the
      // first shown chat for its neighbour.
      if (place === -1) return;
      const neighbour = ids[place + step];
      if (neighbour) {
        await placeChat(chatId, { chatId: neighbour, sectionId, placement: step < 0 ? 'before' : 'after' });
        return;
      }
      // The chat's own section stays in the list even when it is collapsed, because the step is
      // counted from its index.
      const sections = visibleSectionIds().filter(
        (id) => id === sectionId || (id !== PEOPLE_SECTION && !sidebar.sectionIsCollapsed(id)),
      );
      const next = sections[sections.indexOf(sectionId) + step];
      // Going down, the chat enters above the first one shown in the next section. Going up, or
      // when none shows there, it is appended.
      const first = next && step > 0 ? shownChatIds(next)[0] : undefined;
      if (next && first) await placeChat(chatId, { chatId: first, sectionId: next, placement: 'before' });
      else if (next) await appendChat(chatId, next);
    },

    pin: (chatId: string): void => {
      const kind = chatOf(chatId)?.kind;
      if (kind === undefined || kind === 'person') return;
      // An earlier entry is taken out first, so a chat pinned twice has one entry, at the end.
      sidebar.changePinnedItems((items) => [...items.filter((item) => item.id !== chatId), { kind, id: chatId }]);
      sidebar.announce(t('sidebar.announce.pinned', { name: nameOf(chatId) }));
    },
    unpin: (chatId: string): void => {
      unpin(chatId);
      sidebar.announce(t('sidebar.announce.unpinned', { name: nameOf(chatId) }));
    },
    /** The chat takes the place of another pinned one. */
    reorderPinned: (chatId: string, ontoId: string): void => {
      const ids = shownPinnedIds();
      if (chatId === ontoId || !ids.includes(chatId) || !ids.includes(ontoId)) return;
      // Taken before the change, as the chat gets the place that the other one has now: in a, b, c
      // moving a onto c gives 3 of 3.
      const [position, total] = [ids.indexOf(ontoId) + 1, ids.length];
      sidebar.changePinnedItems((items) => {
        // Looked up in the items themselves, since the shown lists hold nothing but ids. If either
        // is missing the items go back unchanged.
        const [item, target] = [chatId, ontoId].map((id) => items.find((candidate) => candidate.id === id));
        return item && target ? movedOnto(items, item, target) : items;
      });
      sidebar.announce(t('sidebar.announce.movedPinned', { position, total }));
    },
    /** The pinned chat goes to a place in the list, or back to its own. It stays pinned when that fails. */
    dropPinned: async (chatId: string, target: ChatPlace | { readonly sectionId: string } | null): Promise<void> => {
      const sectionId = target?.sectionId ?? sectionOf(chatId);
      const action =
        target && 'chatId' in target
          ? moveChatAction(chatId, target, sectionChatIds(sectionId))
          : sectionId === sectionOf(chatId)
            ? null
            : appendChatAction(chatId, sectionId);
      // Without an action there is nothing to wait for, and the chat is just unpinned. A failed
      // action returns before the pin is touched.
      if (action && !(await send(action))) return;
      unpin(chatId);
      announceSection(chatId, sectionId);
    },
  };
};
export type ChatMoves = ReturnType<typeof createChatMoves>;
