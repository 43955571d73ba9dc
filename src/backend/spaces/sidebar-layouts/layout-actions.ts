/** What each change makes of a layout. Every answer keeps the layout whole: its order names every section once. */
import { randomUUID } from 'node:crypto';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { ownValue } from '@tevu/contracts/runtime-values';
import type { SidebarLayoutAction, SidebarLayoutSnapshot, SidebarSection } from '@tevu/contracts/sidebar-layout';
import { sourceText } from '@tevu/i18n/source-text';

/** The trimmed name, unless another section has it. */
export const validSectionName = (name: string, others: readonly SidebarSection[]): string => {
  const trimmed = name.trim();
  const key = trimmed.toLocaleLowerCase();
  if (trimmed === '') throw new Error(sourceText('error.backend.sectionNameRequired'));
  if (trimmed.length > INPUT_LIMITS.sidebarSectionName) throw new Error(sourceText('error.backend.sectionNameTooLong'));
  if (others.some((section) => section.name.toLocaleLowerCase() === key)) {
    throw new Error(sourceText('error.backend.sectionNameDuplicate'));
  }
  return trimmed;
};

const requireSection = ({ sections }: SidebarLayoutSnapshot, sectionId: string): void => {
  if (!sections.some(({ id }) => id === sectionId)) throw new Error(sourceText('error.backend.sectionGone'));
};

export const sectionOf = ({ agentAssignments }: SidebarLayoutSnapshot, chatId: string): string | null =>
  ownValue(agentAssignments, chatId) ?? null;

/** The chats as the sidebar shows them: the ordered ones first. */
export const chatOrder = ({ agentOrder }: SidebarLayoutSnapshot, chatIds: readonly string[]): string[] => [
  ...new Set([...agentOrder, ...chatIds]),
];

export const assignChat = (layout: SidebarLayoutSnapshot, chatId: string, sectionId: string | null): SidebarLayoutSnapshot => {
  if (sectionId !== null) requireSection(layout, sectionId);
  const others = Object.entries(layout.agentAssignments).filter(([id]) => id !== chatId);
  const assignments = sectionId === null ? others : [...others, [chatId, sectionId] as const];
  return { ...layout, agentAssignments: Object.fromEntries(assignments) };
};

export const withoutChats = (layout: SidebarLayoutSnapshot, isGone: (chatId: string) => boolean): SidebarLayoutSnapshot => ({
  ...layout,
  agentAssignments: Object.fromEntries(Object.entries(layout.agentAssignments).filter(([id]) => !isGone(id))),
  agentOrder: layout.agentOrder.filter((id) => !isGone(id)),
});

const createSection = (layout: SidebarLayoutSnapshot, name: string): { layout: SidebarLayoutSnapshot; sectionId: string } => {
  const limit = INPUT_LIMITS.sidebarSections;
  if (layout.sections.length >= limit) throw new Error(sourceText('error.backend.sectionLimit', { limit }));
  const section = { id: randomUUID(), name: validSectionName(name, layout.sections) };
  // Below the sections that are there; the first one above the chats without a section.
  const own = new Set(layout.sections.map(({ id }) => id));
  const last = layout.order.findLastIndex((id) => own.has(id));
  const index = last === -1 ? layout.order.indexOf('unassigned') : last + 1;
  const order = layout.order.toSpliced(index, 0, section.id);
  return { layout: { ...layout, sections: [...layout.sections, section], order }, sectionId: section.id };
};

const moveSection = (layout: SidebarLayoutSnapshot, sectionId: string, distance: number): SidebarLayoutSnapshot => {
  const from = layout.order.indexOf(sectionId);
  if (from === -1) throw new Error(sourceText('error.backend.sectionGone'));
  const to = Math.max(0, from + distance);
  return { ...layout, order: layout.order.toSpliced(from, 1).toSpliced(to, 0, sectionId) };
};

/** Puts the chat before another one, or at the end of the section. */
export const moveChat = (
  layout: SidebarLayoutSnapshot,
  chatId: string,
  place: { readonly sectionId: string | null; readonly beforeChatId: string | null },
  chatIds: readonly string[],
): SidebarLayoutSnapshot => {
  const assigned = assignChat(layout, chatId, place.sectionId);
  const others = chatOrder(layout, chatIds).filter((id) => id !== chatId);
  const isThere = (id: string) => sectionOf(assigned, id) === place.sectionId;
  const before = others.findIndex((id) => id === place.beforeChatId && isThere(id));
  const index = before === -1 ? others.findLastIndex(isThere) + 1 : before;
  return { ...assigned, agentOrder: others.toSpliced(index, 0, chatId) };
};

/** `chatIds` are the chats that the action may touch, in the order in which the sidebar lists what nobody has ordered. */
export const applySidebarLayoutAction = (
  layout: SidebarLayoutSnapshot,
  action: SidebarLayoutAction,
  chatIds: readonly string[],
): SidebarLayoutSnapshot => {
  if ('agentId' in action && action.agentId !== undefined && !chatIds.includes(action.agentId)) {
    throw new Error('Unknown agent.');
  }
  switch (action.type) {
    case 'create': {
      const created = createSection(layout, action.name);
      return action.agentId === undefined ? created.layout : assignChat(created.layout, action.agentId, created.sectionId);
    }
    case 'rename': {
      const { sectionId } = action;
      requireSection(layout, sectionId);
      const others = layout.sections.filter(({ id }) => id !== sectionId);
      const name = validSectionName(action.name, others);
      return {
        ...layout,
        sections: layout.sections.map((section) => (section.id === sectionId ? { ...section, name } : section)),
      };
    }
    case 'delete': {
      const { sectionId } = action;
      requireSection(layout, sectionId);
      const kept = Object.entries(layout.agentAssignments).filter(([, id]) => id !== sectionId);
      return {
        ...layout,
        sections: layout.sections.filter(({ id }) => id !== sectionId),
        order: layout.order.filter((id) => id !== sectionId),
        agentAssignments: Object.fromEntries(kept),
      };
    }
    case 'move':
      return moveSection(layout, action.sectionId, (action.steps ?? 1) * (action.direction === 'up' ? -1 : 1));
    case 'assign':
      return assignChat(layout, action.agentId, action.sectionId);
    case 'move-agent':
      return moveChat(layout, action.agentId, { sectionId: action.sectionId, beforeChatId: action.beforeAgentId }, chatIds);
  }
};
