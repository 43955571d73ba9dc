/** The length of a chat at a glance: where the person said something, and how much lies before. */
export interface RailSection {
  /** Of the row; null for the messages that are not loaded. */
  readonly key: string | null;
  readonly label: string;
  /** From 0 at the beginning of the chat to 1 at its end. */
  readonly start: number;
}

interface SectionsInput {
  /** Of each row its key, its height and what the person wrote there; null for anything else. */
  readonly rows: readonly { readonly key: string; readonly height: number; readonly question: string | null }[];
  readonly unloaded: { readonly count: number; readonly label: string } | null;
  /** Marks stand at least so far apart, as a part of the whole. */
  readonly gap: number;
}

export const railSections = ({ rows, unloaded, gap }: SectionsInput): readonly RailSection[] => {
  const loadedHeight = rows.reduce((sum, { height }) => sum + height, 0);
  // A long past must leave room for what is there.
  const earlierHeight = unloaded ? Math.min(loadedHeight / 2, (unloaded.count * loadedHeight) / Math.max(1, rows.length)) : 0;
  const total = loadedHeight + earlierHeight || 1;
  const sections: RailSection[] = unloaded ? [{ key: null, label: unloaded.label, start: 0 }] : [];
  let above = earlierHeight;
  for (const { key, height, question } of rows) {
    const start = above / total;
    above += height;
    // Of those that would stand upon each other the first one is enough.
    if (question && start - (sections.at(-1)?.start ?? Number.NEGATIVE_INFINITY) >= gap) {
      sections.push({ key, label: question, start });
    }
  }
  return sections;
};
