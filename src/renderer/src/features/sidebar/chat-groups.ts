/** Where each chat stands in the sidebar. A chat stands in one place only. */
import type { SidebarLayoutAction, SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import type { ChatEntry } from '../conversation/model/chat-target.ts';

export const UNASSIGNED_SECTION = 'unassigned';
export const PEOPLE_SECTION = 'people';

type Chat = ChatEntry;

/** Members of the team have a section of their own. */
export const isMovable = ({ kind }: Chat): boolean => kind !== 'person';

export const isCustomSection = ({ sections }: SidebarLayoutSnapshot, sectionId: string): boolean =>
  sections.some(({ id }) => id === sectionId);

/** A section that is gone leaves its chats without one. */
export const assignedSectionId = (layout: SidebarLayoutSnapshot, chat: Chat): string => {
  if (!isMovable(chat)) return PEOPLE_SECTION;
  const sectionId = layout.agentAssignments[chat.id];
  return sectionId !== undefined && isCustomSection(layout, sectionId) ? sectionId : UNASSIGNED_SECTION;
};

/** Chats that nobody has ordered follow the others. */
const sortByLayoutOrder = <Item extends Chat>(items: readonly Item[], { agentOrder }: SidebarLayoutSnapshot): Item[] => {
  const places = new Map(agentOrder.map((id, place) => [id, place]));
  const rank = ({ id }: Item): number => places.get(id) ?? agentOrder.length;
  return items.toSorted((one, other) => rank(one) - rank(other));
};

/** The chats of every section, in their order. */
export const chatsBySection = <Item extends Chat>(
  items: readonly Item[],
  layout: SidebarLayoutSnapshot,
): ReadonlyMap<string, readonly Item[]> =>
  Map.groupBy(sortByLayoutOrder(items, layout), (chat) => assignedSectionId(layout, chat));

export interface ChatPlace {
  readonly chatId: string;
  readonly placement: 'before' | 'after';
  readonly sectionId: string;
}

const hostSection = (sectionId: string): string | null => (sectionId === UNASSIGNED_SECTION ? null : sectionId);

/** Puts a chat next to another one. `chatIds` are those of the section; null when the other one has left it. */
export const moveChatAction = (chatId: string, target: ChatPlace, chatIds: readonly string[]): SidebarLayoutAction | null => {
  const others = chatIds.filter((id) => id !== chatId);
  const place = others.indexOf(target.chatId);
  if (place === -1) return null;
  const beforeAgentId = others[target.placement === 'before' ? place : place + 1] ?? null;
  return { type: 'move-agent', agentId: chatId, sectionId: hostSection(target.sectionId), beforeAgentId };
};

/** Puts a chat at the end of a section. */
export const appendChatAction = (chatId: string, sectionId: string): SidebarLayoutAction => ({
  type: 'move-agent',
  agentId: chatId,
  sectionId: hostSection(sectionId),
  beforeAgentId: null,
});

export interface SectionPlace {
  readonly sectionId: string;
  readonly placement: 'before' | 'after';
}

/** Puts a section next to another one, past those that are not shown. Null when it stands there already. */
export const moveSectionAction = (
  sectionId: string,
  target: SectionPlace,
  order: readonly string[],
): SidebarLayoutAction | null => {
  const from = order.indexOf(sectionId);
  const others = order.filter((id) => id !== sectionId);
  const place = others.indexOf(target.sectionId);
  if (from === -1 || place === -1) return null;
  const steps = place + (target.placement === 'after' ? 1 : 0) - from;
  return steps === 0 ? null : { type: 'move', sectionId, direction: steps < 0 ? 'up' : 'down', steps: Math.abs(steps) };
};

/** The list without the entry, which then stands where the other one stood before. */
export const movedOnto = <Entry>(entries: readonly Entry[], entry: Entry, target: Entry): Entry[] => {
  const [from, to] = [entries.indexOf(entry), entries.indexOf(target)];
  return from === -1 || to === -1 ? [...entries] : entries.toSpliced(from, 1).toSpliced(to, 0, entry);
};
