/**
 * Programs built on the published library of the Agent Client Protocol write every request that they refuse to their standard
 * error as well, over several lines. The refusal itself arrives as the answer, so the copy belongs in the log alone. Of the copy
 * only the method and the error are kept: the request holds keys of MCP servers, which cannot be recognised line by line.
 */
import { bracketBalance } from './codex/codex-diagnostics.ts';

export interface RequestEcho {
  readonly method: string | null;
  readonly error: string | null;
}

const START = /^Error handling request\b/;
const FIELD = /^\s*(method|message)\s*:\s*"((?:\\.|[^"\\])*)"\s*,?\s*$/;

/** Reads one line after the other. Answers the echo that a line ends, null inside of one, and undefined for every other line. */
export const createAcpRequestEchoReader = (): ((line: string) => RequestEcho | null | undefined) => {
  let open: { depth: number; method: string | null; error: string | null } | null = null;
  return (line) => {
    if (START.test(line)) open = { depth: 0, method: null, error: null };
    if (!open) return undefined;
    const [, name, text = ''] = FIELD.exec(line) ?? [];
    if (name === 'method') open.method ??= text;
    else if (name === 'message' && open.method !== null) open.error = text;
    open.depth += bracketBalance(line);
    if (open.depth > 0) return null;
    const { method, error } = open;
    open = null;
    return { method, error };
  };
};
