/** The file changes that an agent program reports, in one form for all programs. */
import { FILE_CHANGES_TEXT, type FileChange } from '@tevu/contracts/file-changes';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

/** A whole file as one hunk of lines that all came or went. */
const wholeFile = (sign: '+' | '-', content: string): string => {
  if (content === '') return '';
  const lines = content.replace(/\n$/, '').split('\n');
  const range = sign === '+' ? `-0,0 +1,${lines.length}` : `-1,${lines.length} +0,0`;
  return [`@@ ${range} @@`, ...lines.map((line) => sign + line)].join('\n');
};

/** Codex ends the patch of a file that moves with a line of its own. */
const withoutMoveNote = (patch: string, movedTo: string | undefined): string => {
  const note = `\n\nMoved to: ${movedTo}`;
  return (movedTo !== undefined && patch.endsWith(note) ? patch.slice(0, -note.length) : patch).replace(/\n$/, '');
};

const changeOf = (path: string, type: unknown, moved: unknown, content: string): FileChange => {
  if (type === 'add') return { kind: 'add', path, hunks: wholeFile('+', content) };
  if (type === 'delete') return { kind: 'delete', path, hunks: wholeFile('-', content) };
  const movedTo = isString(moved) && moved !== path ? moved : undefined;
  return { kind: 'change', path, ...(movedTo !== undefined && { movedTo }), hunks: withoutMoveNote(content, movedTo) };
};

/** `changes` is a list in which each change names its path. Older programs send a record whose keys are the paths. */
export const fileChangesOf = (changes: unknown): FileChange[] => {
  const textIn = (value: unknown): string => (isString(value) ? value : '');
  if (Array.isArray(changes)) {
    return changes.filter(isDynamicRecord).flatMap(({ path, kind, diff }) => {
      const { type, move_path: moved } = isDynamicRecord(kind) ? kind : {};
      return isString(path) ? [changeOf(path, type, moved, textIn(diff))] : [];
    });
  }
  return Object.entries(isDynamicRecord(changes) ? changes : {}).map(([path, change]) => {
    const { type, content, unified_diff: diff, move_path: moved } = isDynamicRecord(change) ? change : {};
    return changeOf(path, type, moved, textIn(content ?? diff));
  });
};

/** What a person can read of the changes before they allow them. */
export const readableChanges = (changes: readonly FileChange[]): FileChange[] => {
  let left = FILE_CHANGES_TEXT;
  return changes.map((change) => {
    const room = left;
    left -= Math.min(room, change.hunks.length);
    if (change.hunks.length <= room) return change;
    return { ...change, hunks: change.hunks.slice(0, room).replace(/\n?[^\n]*$/, ''), isCut: true as const };
  });
};
