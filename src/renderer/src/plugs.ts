/** What a feature adds to a place of the window. Its file is found by its name; nobody keeps a list. */
export interface Plug {
  /** Unique among those of its place. */
  readonly id: string;
  /** The smallest comes first. Leave room for those that come later. */
  readonly order: number;
}

/** The plugs of one place in their order. `files`: an eager `import.meta.glob` of the default exports. */
export const plugsOf = <Kind extends Plug>(files: Readonly<Record<string, Kind>>): readonly Kind[] => {
  const byId = new Map<string, string>();
  for (const [path, { id }] of Object.entries(files)) {
    const other = byId.get(id);
    if (other !== undefined) throw new Error(`Two files add "${id}" to the same place: ${other} and ${path}`);
    byId.set(id, path);
  }
  return Object.values(files).sort((one, other) => one.order - other.order || one.id.localeCompare(other.id, 'en'));
};
