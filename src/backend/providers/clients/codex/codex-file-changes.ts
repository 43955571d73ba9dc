import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const pathsOf = (change: unknown): string[] => {
  const { path, kind } = recordOf(change);
  return [path, recordOf(kind).move_path].filter(isString);
};

/** Codex asks whether it may make a change without a word on the files, which it told of when the change began. */
export class CodexFileChanges {
  readonly #changes = new Map<string, readonly unknown[]>();

  hear(method: string, params: unknown): void {
    const { type, id, changes } = recordOf(recordOf(params).item);
    if (type !== 'fileChange' || !isString(id)) return;
    if (method === 'item/completed') this.#changes.delete(id);
    else if (Array.isArray(changes)) this.#changes.set(id, changes);
  }

  /** The question with the changes that it is about. */
  named(method: string, params: unknown): unknown {
    const { itemId } = recordOf(params);
    const changes = method === 'item/fileChange/requestApproval' && isString(itemId) ? this.#changes.get(itemId) : undefined;
    return changes === undefined ? params : { ...recordOf(params), paths: changes.flatMap(pathsOf), changes };
  }

  clear(): void {
    this.#changes.clear();
  }
}
