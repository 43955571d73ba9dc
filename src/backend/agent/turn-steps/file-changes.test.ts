import { changesOfPatch, FILE_CHANGES_TEXT, patchText } from '@tevu/contracts/file-changes';
import { expect, test } from 'vitest';
import { fileChangesOf, readableChanges } from './file-changes.ts';

// As Codex 0.177.3 reports them.
const REPORTED = [
  { path: '/w/new.md', kind: { type: 'add' }, diff: '# Notes\n\n-- \n' },
  {
    path: '/w/old.sql',
    kind: { type: 'update', move_path: '/w/moved.sql' },
    diff: '@@ -1,3 +1,3 @@\n select\n--- one\n+++ uno\n two\n\n\nMoved to: /w/moved.sql',
  },
  { path: '/w/empty', kind: { type: 'delete' }, diff: '' },
];

test('the changes of a program become one patch, from which a page reads them again', () => {
  const changes = fileChangesOf(REPORTED);
  expect(changes).toEqual([
    { kind: 'add', path: '/w/new.md', hunks: '@@ -0,0 +1,3 @@\n+# Notes\n+\n+-- ' },
    {
      kind: 'change',
      path: '/w/old.sql',
      movedTo: '/w/moved.sql',
      hunks: '@@ -1,3 +1,3 @@\n select\n--- one\n+++ uno\n two',
    },
    { kind: 'delete', path: '/w/empty', hunks: '' },
  ]);
  expect(changesOfPatch(patchText(changes))).toEqual(changes);
  expect(changesOfPatch('{"file_path":"/w/new.md"}')).toBeNull();
  const older = { '/w/a': { type: 'add', content: 'x\n' }, '/w/b': { type: 'update', unified_diff: '@@ -1 +1 @@\n-a\n+b\n' } };
  expect(fileChangesOf(older).map(({ kind, hunks }) => [kind, hunks])).toEqual([
    ['add', '@@ -0,0 +1,1 @@\n+x'],
    ['change', '@@ -1 +1 @@\n-a\n+b'],
  ]);
});

test('a change without end is cut at the end of a line, and says so', () => {
  const line = 'x'.repeat(99);
  const long = fileChangesOf([{ path: '/w/long', kind: { type: 'add' }, diff: `${line}\n`.repeat(FILE_CHANGES_TEXT / 50) }]);
  const [first, second] = readableChanges([...long, ...long]);
  expect(first?.hunks.length).toBeLessThanOrEqual(FILE_CHANGES_TEXT);
  expect(first?.hunks.endsWith(`\n+${line}`)).toBe(true);
  expect([first?.isCut, second]).toEqual([true, { kind: 'add', path: '/w/long', hunks: '', isCut: true }]);
});
