import { expect, test } from 'vitest';
import { shortPath } from './short-path.ts';

test.each([
  ['/home/mara/Tevu/Agents/a1/notes/today.md', 'notes/today.md'],
  ['/home/mara/Tevu/Agents/a12/notes.md', '~/Tevu/Agents/a12/notes.md'],
  ['/Users/mara', '~'],
  ['C:\\Users\\mara\\notes.md', '~\\notes.md'],
  ['/rooted/notes.md', '/rooted/notes.md'],
  ['/etc/hosts', '/etc/hosts'],
])('%s is shown as %s', (path, shown) => expect(shortPath(path, '/home/mara/Tevu/Agents/a1')).toBe(shown));
