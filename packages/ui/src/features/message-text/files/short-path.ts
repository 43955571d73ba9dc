const HOME = /^(?:\/home\/[^/]+|\/Users\/[^/]+|\/root|[A-Za-z]:\\Users\\[^\\]+)(?=[/\\]|$)/;

const inside = (folder: string, path: string): string | null => {
  const rest = path.startsWith(folder) ? path.slice(folder.length) : '';
  return folder !== '' && /^[/\\]./.test(rest) ? rest.slice(1) : null;
};

/** A path as people read it: from the agent's own folder, or from the home folder, when it lies there. */
export const shortPath = (path: string, workspacePath = ''): string =>
  inside(workspacePath.replace(/[/\\]+$/, ''), path) ?? path.replace(HOME, '~');
