/**
 * Messages between pages and the main process are JSON, which has no bytes. Before a message is written, its byte arrays are
 * lifted out and travel beside it with the path of their place; after reading they are put back. Both functions also run in
 * pages, from their own text, so they use nothing but their arguments.
 */
export type BytesPath = readonly (string | number)[];

export interface LiftedBytes {
  readonly path: BytesPath;
  readonly bytes: Uint8Array;
}

type Entries = Record<string | number, unknown>;

/** The value without its byte arrays, which are added to `lifted`; the value itself when it holds none. */
export function liftBytes(value: unknown, lifted: LiftedBytes[], path: (string | number)[] = []): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof Uint8Array) {
    lifted.push({ path: [...path], bytes: value });
    return null;
  }
  let copy: Entries | null = null;
  const entries = value as Entries;
  for (const key in entries) {
    const entry = entries[key];
    if (typeof entry !== 'object' || entry === null) continue;
    path.push(key);
    const rest = liftBytes(entry, lifted, path);
    path.pop();
    if (rest === entry) continue;
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Entries;
    copy[key] = rest;
  }
  return copy ?? value;
}

/** Puts bytes back into a value that was just read from JSON; a path that leads nowhere in it is refused. */
export function placeBytes(value: unknown, path: BytesPath, bytes: Uint8Array): unknown {
  const [key, ...rest] = path;
  if (key === undefined) return bytes;
  if (typeof value !== 'object' || value === null || !Object.hasOwn(value, key)) throw new Error('Invalid place of bytes.');
  const entries = value as Entries;
  entries[key] = placeBytes(entries[key], rest, bytes);
  return value;
}
