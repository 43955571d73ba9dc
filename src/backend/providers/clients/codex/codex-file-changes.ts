import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

const recordOf = (value: unknown): DynamicRecord => (isDynamicRecord(value) ? value : {});
const pathsOf = (change: unknown): string[] => {
  const { path, kind } = recordOf(change);
  return [path, recordOf(kind).move_path].filter(isString);
};

/** Codex asks whether it may make a change without a word on the files, which it told of when the change began. */
export class CodexFileChanges {
  readonly #paths = new Map<string, readonly string[]>();

  hear(method: string, params: unknown): void {
    const { type, id, changes } = recordOf(recordOf(params).item);
    if (type !== 'fileChange' || !isString(id)) return;
    if (method === 'item/completed') this.#paths.delete(id);
    else if (Array.isArray(changes)) this.#paths.set(id, changes.flatMap(pathsOf));
  }

  /** The question with the files that it is about. */
  named(method: string, params: unknown): unknown {
    const { itemId } = recordOf(params);
    const paths = method === 'item/fileChange/requestApproval' && isString(itemId) ? this.#paths.get(itemId) : undefined;
    return paths === undefined ? params : { ...recordOf(params), paths };
  }

  clear(): void {
    this.#paths.clear();
  }
}
