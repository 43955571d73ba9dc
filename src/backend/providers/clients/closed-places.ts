/**
 * What commands of agents may not read, unless they have full access: the sign-ins of agent programs, with which somebody else could
 * use the person's accounts, and what the application keeps for itself. The network is open to them, so what they read can leave
 * the computer.
 */
import { existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

/** In the home folder, or where a variable says. */
const SIGN_IN_FILES: readonly (readonly [variable: string | null, folder: string, ...files: string[]])[] = [
  ['CODEX_HOME', '.codex', 'auth.json'],
  ['CLAUDE_CONFIG_DIR', '.claude', '.credentials.json', '.claude.json'],
  [null, '', '.claude.json'],
  ['GROK_HOME', '.grok', 'auth.json', 'config.toml'],
  [null, '.gemini', 'oauth_creds.json', 'google_accounts.json', '.env'],
  ['CLINE_DATA_DIR', '.cline/data', 'secrets.json'],
  ['PI_CODING_AGENT_DIR', '.pi/agent', 'auth.json', 'models.json'],
  [null, '.cursor', 'auth.json'],
  [null, '.config/cursor', 'auth.json'],
  [null, '.local/share/opencode', 'auth.json'],
  [null, 'AppData/Roaming/Cursor', 'auth.json'],
];
/** Of programs that are here: a sandbox cannot close two files in a folder that does not exist, and then starts no command at all. */
const signInFiles = (): string[] =>
  SIGN_IN_FILES.flatMap(([variable, folder, ...files]) => {
    const named = variable === null ? undefined : process.env[variable];
    const places = [join(homedir(), folder), ...(named ? [named] : [])].filter((place) => existsSync(place));
    return places.flatMap((place) => files.map((file) => join(place, file)));
  });

/** In the application's own folder: what an agent needs to work, and the files that people attach. */
const OPEN_ENTRIES = [
  'Tevu',
  'Transfers',
  'remote-attachments',
  'local-skills',
  'provider-runtimes',
  'runtimes',
  'provider-state',
];
/** What may come only while a program runs. */
const PRIVATE_ENTRIES = [
  'tevu.db',
  'tevu.db-wal',
  'tevu.db-shm',
  'backups',
  'logs',
  'browser',
  'preferences',
  'secret-storage.key',
  'Team',
  'agent-access.json',
  'run',
];

const entriesOf = (folder: string): string[] => {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
};

/** By name, as it is now. What a sandbox closes by name is closed whole, so the application's folder is not among them. */
export const closedPlaces = (userData: string): string[] => {
  const ownEntries = new Set([...PRIVATE_ENTRIES, ...entriesOf(userData)]);
  const own = [...ownEntries].filter((entry) => !OPEN_ENTRIES.includes(entry)).map((entry) => join(userData, entry));
  return [...new Set([...signInFiles(), ...own])];
};
