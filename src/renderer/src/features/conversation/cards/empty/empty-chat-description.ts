/** One line below the name. */
export const EMPTY_CHAT_DESCRIPTION_LIMIT = 140;

/** The catalogue entry that an agent was made from. */
export interface AgentTemplate {
  readonly role: string;
  readonly summary: string;
}

/** An agent from the catalogue keeps its whole role as its description; a person reads the short summary. */
export const emptyChatDescription = (description: string, template?: AgentTemplate): string => {
  const own = description.trim();
  if (template && (own === template.role || own === template.summary)) return template.summary;
  const [first = ''] = description.split('\n');
  const line = first.replace(/\s+/g, ' ').trim();
  return line.length <= EMPTY_CHAT_DESCRIPTION_LIMIT ? line : `${line.slice(0, EMPTY_CHAT_DESCRIPTION_LIMIT).trimEnd()}…`;
};
