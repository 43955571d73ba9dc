/** How one person arranged the chats of one space in the sidebar. */
import {
  count,
  type Decoder,
  decoder,
  identifier,
  integer,
  list,
  mapOf,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/** The blocks that every sidebar has beside the person's own sections. */
export const BUILT_IN_SECTIONS = ['people', 'unassigned'] as const;

const section = record({ id: identifier, name: text(INPUT_LIMITS.sidebarSectionName) });
export interface SidebarSection extends TypeOf<typeof section> {}
const layout = record({
  revision: count,
  sections: list<SidebarSection>(section, INPUT_LIMITS.sidebarSections, { distinct: ({ id }) => id }),
  /** Every section and both built-in blocks, each once. */
  order: list(identifier),
  /** The section of a chat, by the id of its agent or channel; a chat without an entry is in no section. */
  agentAssignments: mapOf(identifier),
  agentOrder: list(identifier, Number.POSITIVE_INFINITY, { distinct: (id) => id }),
});
export interface SidebarLayoutSnapshot extends TypeOf<typeof layout> {}

export const isCompleteSectionOrder = (order: readonly string[], sections: readonly Pick<SidebarSection, 'id'>[]): boolean => {
  const expected = new Set<string>([...BUILT_IN_SECTIONS, ...sections.map(({ id }) => id)]);
  return order.length === expected.size && new Set(order).size === order.length && order.every((id) => expected.has(id));
};

export const sidebarLayoutSnapshot: Rule<SidebarLayoutSnapshot> = where<SidebarLayoutSnapshot>(layout, ({ order, sections }) =>
  isCompleteSectionOrder(order, sections),
);
export const isSidebarLayoutSnapshot: Predicate<SidebarLayoutSnapshot> = sidebarLayoutSnapshot.is;
export const decodeSidebarLayout: Decoder<SidebarLayoutSnapshot> = decoder(sidebarLayoutSnapshot, 'Invalid sidebar layout.');

/** A chat id is that of an agent or a channel. A section id of null stands for the chats in no section. */
const action = variants('type', {
  create: { name: text(INPUT_LIMITS.sidebarSectionName), agentId: optional(identifier) },
  rename: { sectionId: identifier, name: text(INPUT_LIMITS.sidebarSectionName) },
  delete: { sectionId: identifier },
  move: {
    sectionId: identifier,
    direction: oneOf(['up', 'down']),
    steps: optional(integer(1, INPUT_LIMITS.sidebarSections + BUILT_IN_SECTIONS.length)),
  },
  assign: { agentId: identifier, sectionId: nullable(identifier) },
  /** Null places the chat at the end of the section. */
  'move-agent': { agentId: identifier, sectionId: nullable(identifier), beforeAgentId: nullable(identifier) },
});
export type SidebarLayoutAction = TypeOf<typeof action>;
export const parseSidebarLayoutAction: Decoder<SidebarLayoutAction> = decoder(action, 'Invalid sidebar layout action.');

export const emptySidebarLayout = (): SidebarLayoutSnapshot => ({
  revision: 0,
  sections: [],
  order: [...BUILT_IN_SECTIONS],
  agentAssignments: {},
  agentOrder: [],
});
