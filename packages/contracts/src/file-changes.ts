/** What an agent changes in files, and the text in which the details of its steps keep that. */
import { flag, list, oneOf, optional, type Rule, record, type TypeOf, text } from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

export const FILE_CHANGES = 500;
/** All changes of one request together. */
export const FILE_CHANGES_TEXT = 400_000;

const fileChange = record({
  kind: oneOf(['add', 'change', 'delete']),
  path: text(INPUT_LIMITS.path),
  movedTo: optional(text(INPUT_LIMITS.path)),
  /** Hunks as `diff -u` writes them, without the names of the files. */
  hunks: text(FILE_CHANGES_TEXT),
  /** The change goes on after the last hunk. */
  isCut: flag,
});
export interface FileChange extends TypeOf<typeof fileChange> {}
export const fileChanges: Rule<FileChange[]> = list(fileChange as Rule<FileChange>, FILE_CHANGES, { minimum: 1 });

const NOWHERE = '/dev/null';

/** The changes as one patch. */
export const patchText = (changes: readonly FileChange[]): string =>
  changes
    .map(({ kind, path, movedTo = path, hunks }) => {
      const names = `--- ${kind === 'add' ? NOWHERE : path}\n+++ ${kind === 'delete' ? NOWHERE : movedTo}`;
      return hunks === '' ? names : `${names}\n${hunks}`;
    })
    .join('\n');

const HUNK = /^@@ -\d+(?:,(\d+))? \+\d+(?:,(\d+))? @@/;

/** The changes of such a patch, also of one that lost a part. Null for any other text. */
export const changesOfPatch = (patch: string): FileChange[] | null => {
  const lines = patch.split('\n');
  const changes: FileChange[] = [];
  /** Lines of the hunk that are still to come: in it, a line that begins with dashes is a line of the file. */
  let [old, fresh] = [0, 0];
  let hunks: string[] = [];
  const finish = (): void => {
    const last = changes.at(-1);
    if (last) changes[changes.length - 1] = { ...last, hunks: hunks.join('\n') };
    hunks = [];
  };
  for (let at = 0; at < lines.length; at += 1) {
    const line = lines[at] ?? '';
    const next = lines[at + 1] ?? '';
    if (old <= 0 && fresh <= 0 && line.startsWith('--- ') && next.startsWith('+++ ')) {
      finish();
      const [from, to] = [line.slice(4), next.slice(4)];
      const kind = from === NOWHERE ? 'add' : to === NOWHERE ? 'delete' : 'change';
      const path = kind === 'add' ? to : from;
      changes.push({ kind, path, hunks: '', ...(kind === 'change' && to !== from && { movedTo: to }) });
      at += 1;
      continue;
    }
    if (changes.length === 0) return null;
    hunks.push(line);
    const head = HUNK.exec(line);
    if (head) [old, fresh] = [Number(head[1] ?? 1), Number(head[2] ?? 1)];
    else if (line.startsWith('+')) fresh -= 1;
    else if (line.startsWith('-')) old -= 1;
    else if (line.startsWith(' ') || line === '') [old, fresh] = [old - 1, fresh - 1];
    // A part was left out, so nobody knows how much of the hunk is still to come.
    else if (!line.startsWith('\\')) [old, fresh] = [0, 0];
  }
  finish();
  return changes.length === 0 ? null : changes;
};
