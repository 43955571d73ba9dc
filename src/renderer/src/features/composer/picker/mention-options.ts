/** What the picker offers, and which of it comes first. */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type { McpServerConfig } from '@tevu/contracts/mcp-servers';
import type { InstalledSkill } from '@tevu/contracts/skills';
import { searchText } from '@tevu/ui/search-text.ts';
import type { AgentProfile } from '../../conversation/model/agent-profile.ts';
import type { Mention } from './mention.ts';

/**
 * A person as the picker offers one. The search looks at nick and displayName only, so a match in
 * the description finds nobody.
 */
export interface MentionablePerson {
  readonly accountId: string;
  readonly nick: string;
  readonly displayName: string;
  readonly description?: string | undefined;
}
export type MentionableAgent = Pick<
  AgentProfile,
  'id' | 'name' | 'title' | 'description' | 'avatarSeed' | 'avatarHue' | 'avatarUrl'
>;
export type MentionableServer = Pick<McpServerConfig, 'id' | 'name' | 'enabled'>;

/** What a text may refer to. */
export interface Mentionable {
  /**
   * Left out, it counts as an empty list, so an at sign then offers just agents and files.
   */
  readonly people?: readonly MentionablePerson[] | undefined;
  readonly agents: readonly MentionableAgent[];
  readonly skills: readonly InstalledSkill[];
  readonly mcpServers: readonly MentionableServer[];
  /** The files of the draft. */
  readonly attachments: readonly AttachmentSummary[];
}

/**
 * The type decides which other field is there; the look of a row and the text put into the field
 * both switch on it. The key carries the type as a prefix, so a skill and a server with the same
 * id still differ.
 */
export type MentionOption =
  | { readonly type: 'person'; readonly key: string; readonly person: MentionablePerson }
  | { readonly type: 'agent'; readonly key: string; readonly agent: MentionableAgent }
  | { readonly type: 'attachment'; readonly key: string; readonly attachment: AttachmentSummary }
  | { readonly type: 'skill'; readonly key: string; readonly skill: InstalledSkill }
  | { readonly type: 'mcp'; readonly key: string; readonly server: MentionableServer };

/**
 * A skill without an enabled flag is available: it takes an explicit false, or the state
 * 'needs-repair', to leave it out.
 */
export const isSkillAvailable = ({ state, enabled }: InstalledSkill): boolean => state !== 'needs-repair' && enabled !== false;

/**
 * Splits at white space, hyphens, underscores and dots, so 'review' begins a word of
 * 'code-review'. The query is not split: 'code re' can begin no word here and depends on the
 * checks of the whole text.
 */
const beginsWord = (text: string, query: string): boolean => text.split(/[\s\-_.]/).some((word) => word.startsWith(query));
/** The first thing that is true decides the rank. */
const rank = (...reasons: readonly boolean[]): number | null => {
  // The position of the first true reason is the rank, so a smaller number is better and the order
  // of the arguments matters. Null means no match, and ranked drops the candidate.
  const first = reasons.indexOf(true);
  return first < 0 ? null : first;
};

/**
 * With the name 'code review', the query 'review' fails the first two checks and gets rank 2. The
 * joined text comes last and finds a query that runs across fields: 'anna des' matches the name
 * 'anna' with the title 'designer', at rank 6.
 */
export const rankAgent = (agent: MentionableAgent, query: string): number | null => {
  const [name, title, description] = [agent.name, agent.title, agent.description].map(searchText) as [string, string, string];
  return rank(
    query === '' || name === query,
    name.startsWith(query),
    beginsWord(name, query),
    name.includes(query),
    title.includes(query),
    description.includes(query),
    `${name} ${title} ${description}`.includes(query),
  );
};

/**
 * The slug counts like the name, except that the word check reads the name alone. There is no
 * joined text as for agents, so a query that runs from the name into the description finds
 * nothing.
 */
export const rankSkill = (skill: InstalledSkill, query: string): number | null => {
  const [name, slug, description] = [skill.name, skill.slug, skill.description ?? ''].map(searchText) as [string, string, string];
  return rank(
    query === '' || name === query || slug === query,
    name.startsWith(query) || slug.startsWith(query),
    beginsWord(name, query),
    name.includes(query) || slug.includes(query),
    description.includes(query),
  );
};

/**
 * Either name may give the match. An empty query needs no check of its own, since every text
 * starts with it: all people get rank 0 and keep their order.
 */
export const rankPerson = (person: MentionablePerson, query: string): number | null => {
  const names = [person.nick, person.displayName].map(searchText);
  return rank(
    names.some((name) => name.startsWith(query)),
    names.some((name) => beginsWord(name, query)),
    names.some((name) => name.includes(query)),
  );
};

/**
 * For files and servers. A dot ends a word, so 'pdf' gets rank 1 for 'report.pdf', ahead of names
 * that merely contain it.
 */
const rankName = ({ name }: { readonly name: string }, query: string): number | null => {
  const text = searchText(name);
  return rank(text.startsWith(query), beginsWord(text, query), text.includes(query));
};

/** Best first; of equals, the order given. */
const ranked = <Candidate>(
  candidates: readonly Candidate[],
  rankOf: (candidate: Candidate, query: string) => number | null,
  query: string,
): Candidate[] =>
  candidates
    .map((candidate) => ({ candidate, place: rankOf(candidate, query) }))
    .filter(({ place }) => place !== null)
    .sort((one, other) => (one.place ?? 0) - (other.place ?? 0))
    .map(({ candidate }) => candidate);

/** People, agents and files behind an at sign; skills and MCP servers behind a dollar sign. */
export const mentionOptions = ({ trigger, query }: Pick<Mention, 'trigger' | 'query'>, offered: Mentionable): MentionOption[] => {
  // The query goes through the same searchText as the names, so that both are compared in one
  // form.
  const words = searchText(query);
  if (trigger === '@') {
    return [
      ...ranked(offered.people ?? [], rankPerson, words).map(
        (person): MentionOption => ({ type: 'person', key: `person:${person.accountId}`, person }),
      ),
      ...ranked(offered.agents, rankAgent, words).map(
        (agent): MentionOption => ({ type: 'agent', key: `agent:${agent.id}`, agent }),
      ),
      ...ranked(offered.attachments, rankName, words).map(
        (attachment): MentionOption => ({ type: 'attachment', key: `attachment:${attachment.id}`, attachment }),
      ),
    ];
  }
  // Skills and servers that cannot be used are removed before the ranking. Ranks count within one
  // group: a skill at rank 4 still stands before a server at rank 0.
  return [
    ...ranked(offered.skills.filter(isSkillAvailable), rankSkill, words).map(
      (skill): MentionOption => ({ type: 'skill', key: `skill:${skill.skillId}`, skill }),
    ),
    ...ranked(
      offered.mcpServers.filter(({ enabled }) => enabled),
      rankName,
      words,
    ).map((server): MentionOption => ({ type: 'mcp', key: `mcp:${server.id}`, server })),
  ];
};
