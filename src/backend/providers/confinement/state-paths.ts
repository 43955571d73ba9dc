/** What agent programs must write outside of a workspace to run at all, when a whole program is kept to it. */
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ProviderId } from '@tevu/contracts/agents';

export interface ProviderStatePaths {
  /** Folders or files for sign-in, sessions, logs and caches. */
  readonly writable: readonly string[];
  /** What would start commands or widen permissions for other processes of the program, also where a writable path holds it. */
  readonly protected: readonly string[];
  /** Files that may be written, and neither moved nor replaced. */
  readonly writableContents?: readonly string[];
  /** Entries with these names stay as they are at any depth of these folders. */
  readonly protectedInProjects?: { readonly folders: readonly string[]; readonly names: readonly string[] };
  /** Paths that may be made, as folders only. */
  readonly lockFolders?: readonly string[];
}

export interface StatePlaces {
  readonly environment: NodeJS.ProcessEnv;
  readonly home: string;
}
const here = (): StatePlaces => ({ environment: process.env, home: homedir() });

const setting = ({ environment }: StatePlaces, name: string): string | null => environment[name]?.trim() || null;
const unique = (paths: readonly string[]): string[] => [...new Set(paths)];
const inside = (folder: string, names: readonly string[]): string[] => names.map((name) => join(folder, name));
const dataHome = (places: StatePlaces) => setting(places, 'XDG_DATA_HOME') ?? join(places.home, '.local', 'share');
/** SQLite writes beside its file. */
const database = (path: string): string[] => ['', '-wal', '-shm', '-journal'].map((ending) => path + ending);

const GROK_SETTINGS = [
  ...['config.toml', 'managed_config.toml', 'sandbox.toml', 'trusted_folders.toml'],
  ...['hooks', 'hooks-paths', 'installed-plugins', 'marketplace-cache', 'skills', 'commands', 'agents', 'bin', 'bundled'],
];
export const grokStatePaths = (places = here()): ProviderStatePaths => {
  const home = setting(places, 'GROK_HOME') ?? join(places.home, '.grok');
  return { writable: [home], protected: inside(home, GROK_SETTINGS) };
};

/** Every process of the program runs what lies in its cache, so a confined one has its own. */
export const openCodeConfinedCache = ({ home }: Pick<StatePlaces, 'home'> = here()): string =>
  join(home, '.cache', 'tevu', 'opencode-confined');
export const openCodeStatePaths = (places = here()): ProviderStatePaths => {
  const state = setting(places, 'XDG_STATE_HOME') ?? join(places.home, '.local', 'state');
  return {
    writable: [join(dataHome(places), 'opencode'), join(state, 'opencode'), openCodeConfinedCache(places)],
    protected: [],
  };
};

const CURSOR_SETTINGS = [
  ...['cli-config.json', 'permissions.json', 'acp-config.json', 'mcp.json', 'hooks.json', 'sandbox.json', 'argv.json'],
  ...['extensions', 'plugins', 'skills', 'skills-cursor', 'agents', 'commands', 'rules'],
];
/** The file in it holds what the person lets the program do, and the program writes it whenever a session picks its model. */
export const cursorConfinedConfig = ({ home }: Pick<StatePlaces, 'home'> = here()): string =>
  join(home, '.cache', 'tevu', 'cursor-confined', 'config');
const cursorConfinedCache = ({ home }: Pick<StatePlaces, 'home'>): string =>
  join(home, '.cache', 'tevu', 'cursor-confined', 'cache');
export const cursorConfinedEnv = (places = here()): NodeJS.ProcessEnv => ({
  CURSOR_CONFIG_DIR: cursorConfinedConfig(places),
  XDG_CACHE_HOME: cursorConfinedCache(places),
});
/** The keychain tool of macOS writes them before it reads the sign-in. */
const keychainLockFiles = ({ home }: StatePlaces): string[] =>
  inside(join(home, 'Library', 'Keychains'), ['login.keychain-db', '.fl947E1BDB']);
export const cursorStatePaths = (places = here()): ProviderStatePaths => {
  const fixed = join(places.home, '.cursor');
  const configHome = setting(places, 'XDG_CONFIG_HOME');
  const config = setting(places, 'CURSOR_CONFIG_DIR') ?? (configHome === null ? fixed : join(configHome, 'cursor'));
  const data = setting(places, 'CURSOR_DATA_DIR') ?? fixed;
  return {
    writable: unique([cursorConfinedConfig(places), data, fixed, cursorConfinedCache(places)]),
    writableContents: keychainLockFiles(places),
    protected: unique([config, data, fixed].flatMap((folder) => inside(folder, CURSOR_SETTINGS))),
    protectedInProjects: {
      folders: unique([join(data, 'projects'), join(fixed, 'projects')]),
      names: ['.workspace-trusted', 'mcp-approvals.json'],
    },
  };
};

export const clineStatePaths = (places = here()): ProviderStatePaths => {
  const own = (name: string, usual: string) => setting(places, name) ?? usual;
  const data = own('CLINE_DATA_DIR', join(own('CLINE_DIR', join(places.home, '.cline')), 'data'));
  const databases = own('CLINE_DB_DATA_DIR', join(data, 'db'));
  const connectors = own('CLINE_CONNECTOR_DATA_DIR', join(data, 'connectors'));
  const files = (['connectors', 'cron', 'tasks'] as const).map((name) =>
    own(`CLINE_${name.toUpperCase()}_DB_PATH`, join(databases, `${name}.db`)),
  );
  return {
    writable: unique([data, databases, own('CLINE_SESSION_DATA_DIR', join(data, 'sessions'))]),
    protected: unique([
      own('CLINE_GLOBAL_SETTINGS_PATH', join(data, 'settings', 'global-settings.json')),
      own('CLINE_MCP_SETTINGS_PATH', join(data, 'settings', 'cline_mcp_settings.json')),
      connectors,
      own('CLINE_CONNECTOR_SETTINGS_PATH', join(connectors, 'settings.json')),
      ...files.flatMap(database),
    ]),
  };
};

export const museStatePaths = (places = here()): ProviderStatePaths => {
  const root = join(dataHome(places), 'muse');
  return { writable: [...inside(root, ['sessions', 'logs']), ...database(join(root, 'session-index.db'))], protected: [] };
};

export const piAgentDirectory = (places = here()): string =>
  setting(places, 'PI_CODING_AGENT_DIR') ?? join(places.home, '.pi', 'agent');
export const piStatePaths = (places = here()): ProviderStatePaths => {
  const folder = piAgentDirectory(places);
  return {
    writable: inside(folder, ['sessions', 'auth.json', 'auth.json.lock']),
    protected: inside(folder, ['settings.json', 'models.json', 'extensions', 'skills', 'prompts', 'bin']),
  };
};

/** Nobody knows where an unknown program keeps its settings, so only its cache is open. */
export const customAgentStatePaths = ({ home }: Pick<StatePlaces, 'home'> = here()): ProviderStatePaths => ({
  writable: [join(home, '.cache')],
  protected: [],
});

const STATE_PATHS: Readonly<Partial<Record<ProviderId, () => ProviderStatePaths>>> = {
  grok: grokStatePaths,
  opencode: openCodeStatePaths,
  cursor: cursorStatePaths,
  cline: clineStatePaths,
  muse: museStatePaths,
  ...{ pi: piStatePaths, inception: piStatePaths, deepseek: piStatePaths, openrouter: piStatePaths },
  acp: customAgentStatePaths,
};
/** Null for a provider that is confined in another way, or not at all. */
export const statePathsOf = (provider: ProviderId): ProviderStatePaths | null => STATE_PATHS[provider]?.() ?? null;
