/** What agents may reach on this computer, as named permission profiles that the program learns when it starts. */
import { readableAround, type ServerReads } from '../server-reads.ts';

export const CODEX_SERVER_PROFILE = 'tevu-server';
export const CODEX_PERSONAL_PROFILE = 'tevu-personal';

type Access = 'read' | 'write' | 'deny';

const profile = (name: string, base: string, places: readonly (readonly [path: string, access: Access])[]): string[] => {
  const entries = places.map(([path, access]) => `${JSON.stringify(path)}="${access}"`);
  return ['-c', `permissions.${name}={${base}filesystem={${entries.join(',')}},network={enabled=true}}`];
};

/** On a server nothing is open that is not named. */
const serverProfile = (reads: ServerReads): string[] => {
  const write = [':tmpdir', '/tmp', ':project_roots', reads.sharedRoot];
  const read = [':minimal', ...readableAround(reads.closed), ...reads.open].filter((path) => !write.includes(path));
  const readable = read.map((path) => [path, 'read'] as const);
  return profile(CODEX_SERVER_PROFILE, '', [...readable, ...write.map((path) => [path, 'write'] as const)]);
};

/** Elsewhere everything can be read but what is closed by name, and an agent writes in its workspace. */
const personalProfile = (closed: readonly string[]): string[] =>
  profile(
    CODEX_PERSONAL_PROFILE,
    'extends=":workspace",',
    closed.map((path) => [path, 'deny'] as const),
  );

/** Each turn names its own reach; once there are named profiles, the program wants to know which one holds without a word. */
export const codexProfileArguments = (reads: ServerReads | null, closed: readonly string[]): string[] => [
  '-c',
  'default_permissions=":danger-full-access"',
  ...(reads ? serverProfile(reads) : personalProfile(closed)),
];
