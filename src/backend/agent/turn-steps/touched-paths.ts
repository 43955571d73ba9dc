import { isAbsolute } from 'node:path';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../../providers/clients/contract.ts';

const PATH_KEYS = ['file_path', 'notebook_path', 'path', 'filePath'] as const;

/** The files that a step reads or writes, as far as its item names them whole. */
export const touchedPaths = ({ arguments: given, stepInput, changes, locations, target }: ThreadItem): string[] => {
  const inputs = [given, stepInput].filter(isDynamicRecord).flatMap((input) => PATH_KEYS.map((key) => input[key]));
  const places = [changes, locations].flatMap((list) => (Array.isArray(list) ? list : [])).filter(isDynamicRecord);
  const named = [...inputs, ...places.map(({ path }) => path), target];
  return [...new Set(named.filter(isString).filter((path) => isAbsolute(path)))];
};

const MOST_PATHS = 200;
const MOST_THREADS = 200;

/** The files that agents touched last, by chat: what an answer names only by its end is found among them. */
export class ThreadFiles {
  /** Oldest first. */
  readonly #paths = new Map<string, string[]>();

  record(threadId: string, paths: readonly string[]): void {
    if (paths.length === 0) return;
    const kept = [...(this.#paths.get(threadId) ?? []).filter((path) => !paths.includes(path)), ...paths].slice(-MOST_PATHS);
    this.#paths.delete(threadId);
    this.#paths.set(threadId, kept);
    const [oldest] = this.#paths.keys();
    if (this.#paths.size > MOST_THREADS && oldest !== undefined) this.#paths.delete(oldest);
  }

  paths(threadId: string | null): readonly string[] {
    return (threadId !== null && this.#paths.get(threadId)) || [];
  }
}
