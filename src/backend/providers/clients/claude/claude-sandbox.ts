/** How Claude confines the commands of an agent that may write in its workspace only. */
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Options } from '@anthropic-ai/claude-agent-sdk';
import { workspaceTemporaryPaths } from '../../confinement/confine-spawn-target.ts';
import { holds } from './claude-places.ts';

export const claudeWorkspaceSandbox = (
  roots: readonly string[],
  closed: readonly string[],
  home = homedir(),
): NonNullable<Options['sandbox']> => {
  const media = [join(home, 'Music'), join(home, 'Movies')];
  const open = roots.filter((root) => [...media, ...closed].some((folder) => holds(folder, root)));
  // A sandbox inside of another one, or started by root, cannot have a process folder of its own.
  const isNested = process.platform === 'linux' && process.getuid?.() === 0;
  return {
    enabled: true,
    failIfUnavailable: true,
    autoAllowBashIfSandboxed: false,
    allowUnsandboxedCommands: false,
    ...(isNested && { enableWeakerNestedSandbox: true }),
    filesystem: {
      allowWrite: [...new Set([...roots, ...workspaceTemporaryPaths(), tmpdir()])],
      denyRead: [...media, ...closed],
      ...(open.length > 0 && { allowRead: open }),
    },
  };
};
