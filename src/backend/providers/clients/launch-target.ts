import type { LaunchTarget } from '../../core/processes/child-process.ts';

export const isCommandScript = (executable: string): boolean => /\.(?:bat|cmd)$/i.test(executable);

/**
 * A text in quotes that reaches a command script unchanged. A percent sign would begin a variable's name; followed by a
 * variable that is empty for everyone, it stays one. Doubling it would only help inside of a script.
 */
const quoted = (text: string): string =>
  `"${text
    .replace(/(\\*)"/g, '$1$1""')
    .replace(/\\+$/, '$&$&')
    .replaceAll('%', '%%cd:~,%')}"`;

/**
 * How to start a program. Windows runs command scripts through its command interpreter only. Everything else starts
 * without a shell, so that a path or an argument with spaces stays one.
 */
export const cliSpawnTarget = (
  executable: string,
  args: readonly string[],
  platform: NodeJS.Platform = process.platform,
): LaunchTarget => {
  if (platform !== 'win32' || !isCommandScript(executable)) return { command: executable, args, windowsVerbatimArguments: false };
  const line = [executable, ...args].map(quoted).join(' ');
  return {
    command: process.env.ComSpec?.trim() || 'cmd.exe',
    args: ['/e:on', '/v:off', '/d', '/s', '/c', `"${line}"`],
    windowsVerbatimArguments: true,
  };
};
