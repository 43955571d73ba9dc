/** What Codex writes beside its protocol. */
import { isDynamicRecord } from '@tevu/contracts/runtime-values';

const FALLBACK_MESSAGE = 'credential storage file fallback completed';
const FALLBACK_LINE = new RegExp(`\\s(?:TRACE|DEBUG|INFO|WARN)\\s+codex_otel::auth_storage: ${FALLBACK_MESSAGE}(?=\\s)`);
const SOUND_OUTCOMES: readonly unknown[] = ['success', 'not_found'];

const parsed = (line: string): unknown => {
  try {
    return JSON.parse(line);
  } catch {
    return null;
  }
};

/**
 * Codex keeps its sign-in in a file where the system has no key store, and says so in a record that names an error even
 * when there was none. Such a record is no failure.
 */
export const isCodexCredentialFallbackDiagnostic = (line: string): boolean => {
  if (FALLBACK_LINE.test(line)) {
    return /\ssecure_error="none"(?=\s|$)/.test(line) && /\soutcome="(?:success|not_found)"(?=\s|$)/.test(line);
  }
  const record = parsed(line);
  if (!isDynamicRecord(record) || !isDynamicRecord(record.fields)) return false;
  const { message, secure_error: secureError, outcome } = record.fields;
  return (
    record.target === 'codex_otel::auth_storage' &&
    ['TRACE', 'DEBUG', 'INFO', 'WARN'].includes(String(record.level)) &&
    message === FALLBACK_MESSAGE &&
    secureError === 'none' &&
    SOUND_OUTCOMES.includes(outcome)
  );
};

/** Brackets that a line opens, less those that it closes: tells when a record that spans several lines is complete. */
export const bracketBalance = (line: string): number => {
  let balance = 0;
  for (const [token] of line.matchAll(/"(?:\\.|[^"\\])*(?:"|\\?$)|[{}[\]]/gs)) {
    if (token === '{' || token === '[') balance += 1;
    else if (token === '}' || token === ']') balance -= 1;
  }
  return balance;
};

const IGNORED_SETTINGS = /^Codex is ignoring (\d+) unrecognized configuration settings?\b/;
/** The settings that Codex does not know, from its own report of them. */
export const ignoredCodexSettings = (summary: string): { count: number; keys: string[] } | null => {
  const count = IGNORED_SETTINGS.exec(summary)?.[1];
  if (count === undefined) return null;
  return { count: Number(count), keys: [...summary.matchAll(/`([^`\n]+)` is ignored/g)].map((match) => match[1] ?? '') };
};

export const isMissingCodexThread = (message: string): boolean =>
  /\b(?:no rollout found for thread|thread not found)\b/i.test(message);

/** `codex archive` puts a session away; only `thread/unarchive` brings it back. */
export const isArchivedCodexThread = (message: string): boolean => /\bsession \S+ is archived\b/i.test(message);
