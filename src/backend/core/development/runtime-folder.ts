/** Where the instances of a development build and the tools that start them find each other. */
import { homedir } from 'node:os';
import { join, posix, win32 } from 'node:path';

type Environment = Readonly<Record<string, string | undefined>>;

/** Never the temporary folder: it may differ between two shells. */
export const devRuntimeDirectory = (
  platform: NodeJS.Platform = process.platform,
  environment: Environment = process.env,
  home: string = homedir(),
): string => {
  const path = platform === 'win32' ? win32 : posix;
  const chosen = environment.TEVU_DEV_REGISTRY_DIR?.trim();
  if (chosen) {
    if (!path.isAbsolute(chosen)) throw new Error('TEVU_DEV_REGISTRY_DIR must be an absolute path.');
    return path.normalize(chosen);
  }
  if (platform === 'win32') {
    return path.join(environment.LOCALAPPDATA?.trim() || path.join(home, 'AppData', 'Local'), 'Tevu', 'tevu-dev-instances');
  }
  if (platform === 'darwin') return path.join(home, 'Library', 'Caches', 'Tevu', 'dev');
  const session = environment.XDG_RUNTIME_DIR?.trim();
  return session && path.isAbsolute(session) ? path.join(session, 'tevu-dev') : path.join(home, '.cache', 'tevu', 'dev');
};

/** The file in which a development host hands its test client the connection: one for each stack. */
export const developmentRemoteConnectionPath = (
  environment: Environment = process.env,
  runtimeDirectory: string = devRuntimeDirectory(),
): string => {
  const stack = environment.TEVU_DEV_STACK_ID?.trim() ?? '';
  return join(runtimeDirectory, 'remote', `connection-${/^\d+$/.test(stack) ? stack : 'default'}.json`);
};
