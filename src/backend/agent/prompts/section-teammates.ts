/** The agents that share a section of the sidebar, and how each of them learns of the others. */
import type { AgentSummary } from '@tevu/contracts/agents';
import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { onOneLine } from './quoted-data.ts';

const MOST_TEAMMATES = 20;

export interface SectionTeammates {
  /** Of the section. */
  readonly name: string;
  readonly members: readonly Pick<AgentSummary, 'id' | 'name' | 'title'>[];
}

/** In the order of the sidebar. `candidates` are the agents that this one may know of. Null without a section or without others in it. */
export const sectionTeammatesOf = (
  layout: SidebarLayoutSnapshot,
  agentId: string,
  candidates: readonly AgentSummary[],
): SectionTeammates | null => {
  const sectionOf = (id: string): string | undefined =>
    Object.hasOwn(layout.agentAssignments, id) ? layout.agentAssignments[id] : undefined;
  const section = layout.sections.find(({ id }) => id === sectionOf(agentId));
  if (section === undefined) return null;
  const placeOf = ({ id }: AgentSummary): number => layout.agentOrder.indexOf(id) >>> 0;
  const members = candidates
    .filter(({ id }) => id !== agentId && sectionOf(id) === section.id)
    .sort((one, other) => placeOf(one) - placeOf(other))
    .slice(0, MOST_TEAMMATES)
    .map(({ id, name, title }) => ({ id, name, title }));
  return members.length === 0 ? null : { name: section.name, members };
};

const BLOCK_START = '<tevu_section_teammates>';
const BLOCK_END = '</tevu_section_teammates>';
const RULE = 'When a request needs another agent, ask one of them first, unless another agent clearly fits better.';

const listText = ({ name, members }: SectionTeammates): string =>
  [
    `Section: ${JSON.stringify(onOneLine(name))}`,
    ...members.map(({ id, name: member, title }) => `- ${onOneLine(title === '' ? member : `${member}, ${title}`)} (${id})`),
  ].join('\n');

const block = (section: SectionTeammates | null): string =>
  [
    BLOCK_START,
    ...(section === null
      ? ['You share no sidebar section with other agents now. Earlier lists of section teammates no longer apply.']
      : [`You and these agents share a sidebar section. This list replaces any earlier one. ${RULE}`, listText(section)]),
    BLOCK_END,
  ].join('\n');

/** In the instructions of a session. */
export const sectionTeammatesBlock = (section: SectionTeammates | null): string[] => (section === null ? [] : [block(section)]);

/** `delivered` is undefined when the program may hold an earlier list. Null when it knows the current one. */
export const sectionTeammatesUpdate = (
  delivered: SectionTeammates | null | undefined,
  current: SectionTeammates | null,
): string | null => (JSON.stringify(delivered) === JSON.stringify(current) ? null : block(current));

/** Whether a text was sent along with a turn, and is no word of the user. */
export const isTurnContextBlock = (text: string): boolean =>
  ['<tevu_saved_memories>', '<tevu_saved_memories_update>', BLOCK_START].some((start) => text.startsWith(start));
