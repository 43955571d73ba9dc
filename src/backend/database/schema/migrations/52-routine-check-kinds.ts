import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { optionalStringColumn, requiredStringColumn } from '../../rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';

interface MovedCheck {
  readonly check: object;
  readonly seen: unknown;
}

const moved = (check: unknown, seen: unknown): MovedCheck | null => {
  if (!isDynamicRecord(check)) return null;
  const { kind, url, path, routineIds } = check;
  if (kind === 'url' && isString(url)) return { check: { kind: 'url', url, compare: 'body' }, seen };
  // What was seen of a file does not tell a change of the path; the next check reads it as if for the first time.
  if (kind === 'file' && isString(path)) return { check: { kind: 'path', path }, seen: null };
  if (kind !== 'routine-runs' || !Array.isArray(routineIds) || !isString(routineIds[0])) return null;
  const isSeen = isDynamicRecord(seen) && seen.kind === 'routine-runs' && isString(seen.after);
  return {
    check: { kind: 'routine', routineId: routineIds[0], when: 'any' },
    seen: isSeen ? { kind: 'routine', after: seen.after } : null,
  };
};

/** Saved checks get the kinds url, path and routine. The run that a check awaits ends by itself; its news comes once more. */
export const routineCheckKinds: SchemaMigration = {
  version: 52,
  up: (connection) => {
    for (const row of connection.rows('SELECT routine_id, check_json, seen_json FROM routine_checks')) {
      const seenJson = optionalStringColumn(row, 'seen_json');
      const result = moved(JSON.parse(requiredStringColumn(row, 'check_json')), seenJson === null ? null : JSON.parse(seenJson));
      if (result === null) continue;
      connection.run(
        `UPDATE routine_checks SET check_json = ?, seen_json = ?, pending_run_id = NULL, pending_json = NULL
         WHERE routine_id = ?`,
        JSON.stringify(result.check),
        result.seen === null ? null : JSON.stringify(result.seen),
        requiredStringColumn(row, 'routine_id'),
      );
    }
  },
};
