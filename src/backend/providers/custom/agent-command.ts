/** The command with which a person starts an agent program of their own. */
import { homedir } from 'node:os';
import { extname, isAbsolute, join } from 'node:path';
import { CUSTOM_AGENT_LIMITS } from '@tevu/contracts/custom-agents';
import { sourceText } from '@tevu/i18n/source-text';
import { isExecutableFile, searchPathCandidates } from '../clients/program-paths.ts';

const PROGRAM_NAME = /^[\w.+-]{1,128}$/;
const SCRIPT_ARGUMENT = /^[\w./:=@,+ \\-]*$/;

export const agentCommandForm = (
  command: string,
  platform: NodeJS.Platform = process.platform,
): 'home' | 'path' | 'name' | null => {
  if (command === '' || command.length > CUSTOM_AGENT_LIMITS.command || /[\0\r\n]/.test(command) || command !== command.trim())
    return null;
  if (command.startsWith('~/')) return 'home';
  if (isAbsolute(command) || (platform === 'win32' && /^[a-z]:[/\\]/i.test(command))) return 'path';
  return PROGRAM_NAME.test(command) ? 'name' : null;
};

/** The program's file, or null when there is none. A name is looked for on the path, or in the given folders only. */
export const resolveAgentCommand = async (
  command: string,
  { folders, launchPath }: { readonly folders?: readonly string[]; readonly launchPath: string },
): Promise<string | null> => {
  const form = agentCommandForm(command);
  if (form === null) return null;
  const candidates = {
    home: () => [join(homedir(), command.slice(2))],
    path: () => [command],
    name: () => folders?.map((folder) => join(folder, command)) ?? searchPathCandidates(command, launchPath),
  }[form]();
  for (const candidate of candidates) if (await isExecutableFile(candidate)) return candidate;
  return null;
};

/** Windows runs such scripts through its command interpreter, whose one line an argument could leave. */
export const assertWindowsScriptArgs = (
  executable: string,
  args: readonly string[],
  platform: NodeJS.Platform = process.platform,
): void => {
  if (platform !== 'win32' || !['.cmd', '.bat'].includes(extname(executable).toLowerCase())) return;
  if (executable.includes('"') || !args.every((arg) => SCRIPT_ARGUMENT.test(arg))) {
    throw new Error(sourceText('error.provider.customAgentWindowsScript'));
  }
};
