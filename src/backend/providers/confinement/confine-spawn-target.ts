/** Starts a whole agent program so that it can write in its agent's folders only. Only macOS brings what that takes. */
import { accessSync, constants, realpathSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { sourceText } from '@tevu/i18n/source-text';
import type { LaunchTarget } from '../../core/processes/child-process.ts';
import type { Confinement } from '../clients/drivers/driver.ts';
import { seatbeltProfile } from './seatbelt-profile.ts';
import type { ProviderStatePaths } from './state-paths.ts';

const SANDBOX = '/usr/bin/sandbox-exec';

/** Settings of agent programs in a project, which could start commands outside of the sandbox later. */
const PROJECT_SETTINGS = [
  ...['.claude', '.codex', '.cursor', '.gemini', '.grok', '.opencode', '.cline', '.pi', '.muse', '.agents'],
  ...['.mcp.json', 'opencode.json', 'opencode.jsonc', '.vscode', '.git/hooks', '.git/config'],
];

export class ProcessConfinementUnavailableError extends Error {
  override readonly name = 'ProcessConfinementUnavailableError';
}

export const workspaceTemporaryPaths = (platform: NodeJS.Platform = process.platform): string[] =>
  platform === 'win32' ? [tmpdir()] : [...new Set(['/tmp', tmpdir()])];

const workspaceConfinementAvailable = (): boolean => {
  try {
    accessSync(SANDBOX, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/** The path as the system sees it, and as it is written. One that does not exist yet is read by its nearest folder. */
export const realPaths = (path: string): string[] => {
  const resolved = (one: string): string => {
    try {
      return realpathSync(one);
    } catch {
      const parent = dirname(one);
      return parent === one ? one : join(resolved(parent), basename(one));
    }
  };
  return [...new Set([path, resolved(path)])];
};

/** The target inside the sandbox. An agent that is to be kept to its workspace never runs without one. */
export const confineSpawnTarget = (
  target: LaunchTarget,
  { writableRoots }: Confinement,
  state: ProviderStatePaths,
  { platform = process.platform, home = homedir(), isAvailable = workspaceConfinementAvailable } = {},
): LaunchTarget => {
  if (platform !== 'darwin') throw new ProcessConfinementUnavailableError(sourceText('error.agent.workspaceOnlyMacOnly'));
  if (!isAvailable()) {
    throw new ProcessConfinementUnavailableError('macOS sandbox-exec is missing, so the agent cannot be kept to its workspace.');
  }
  const profile = seatbeltProfile({
    writable: [...writableRoots, ...state.writable, ...workspaceTemporaryPaths(platform)],
    protected: [...state.protected, ...writableRoots.flatMap((root) => PROJECT_SETTINGS.map((name) => join(root, name)))],
    protectedInProjects: state.protectedInProjects ?? null,
    writableContents: state.writableContents ?? [],
    lockFolders: state.lockFolders ?? [],
    home,
    realPaths,
  });
  return { command: SANDBOX, args: ['-p', profile, target.command, ...target.args], windowsVerbatimArguments: false };
};
