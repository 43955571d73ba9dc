import { describe, expect, test } from 'vitest';
import { confineSpawnTarget } from './confine-spawn-target.ts';
import { seatbeltProfile } from './seatbelt-profile.ts';
import { clineStatePaths, cursorStatePaths, grokStatePaths } from './state-paths.ts';

const target = { command: '/bin/agent', args: ['--acp'] };
const state = { writable: ['/home/ann/.agent'], protected: ['/home/ann/.agent/settings'] };
const confinement = { writableRoots: ['/work/ann'] };

test('a program starts confined on macOS, and not at all elsewhere', () => {
  const mac = { platform: 'darwin', home: '/home/ann' } as const;
  const { command, args } = confineSpawnTarget(target, confinement, state, { ...mac, isAvailable: () => true });
  expect([command, args[0], ...args.slice(2)]).toEqual(['/usr/bin/sandbox-exec', '-p', '/bin/agent', '--acp']);
  expect(args[1]).toContain('(subpath "/work/ann/.claude")');
  expect(() => confineSpawnTarget(target, confinement, state, { ...mac, isAvailable: () => false })).toThrow('sandbox-exec');
  expect(() => confineSpawnTarget(target, confinement, state, { platform: 'linux' })).toThrow('macOS');
});

describe('the rules of a confined program', () => {
  const paths = {
    writable: ['/link', '/home/ann/Music/song'],
    protected: ['/link/kept "so"'],
    protectedInProjects: { folders: ['/p.s'], names: ['a.json'] },
    ...{ writableContents: ['/lock'], lockFolders: ['/folder'] },
    home: '/home/ann',
    realPaths: (path: string) => (path === '/link' ? [path, '/real'] : [path]),
  };
  const lines = seatbeltProfile(paths).split('\n');
  const place = (part: string) => lines.findIndex((line) => line.includes(part));

  test('open what it needs under every name, and close what would widen its rights last', () => {
    expect(lines[3]).toBe('(allow file-write* (subpath "/link") (subpath "/real") (subpath "/home/ann/Music/song"))');
    expect(lines.at(-2)).toBe(
      String.raw`(deny file-write* (literal "/link/kept \"so\"") (subpath "/link/kept \"so\"") (regex #"^\/p\.s/(.*/)?(a\.json)(/|$)"))`,
    );
  });

  test('keep it out of the media library but for its own folders in it', () => {
    expect(place('(deny file-read* (subpath "/home/ann/Music")')).toBeLessThan(
      place('(allow file-read* (subpath "/home/ann/Music/song"))'),
    );
  });
});

test('the places of a program follow its environment', () => {
  const places = (environment: NodeJS.ProcessEnv) => ({ environment, home: '/home/ann' });
  expect(grokStatePaths(places({ GROK_HOME: ' ' })).writable).toEqual(['/home/ann/.grok']);
  expect(cursorStatePaths(places({})).writable.filter((path) => path === '/home/ann/.cursor')).toHaveLength(1);
  expect(clineStatePaths(places({ CLINE_DIR: '/c' })).protected).toContain('/c/data/db/tasks.db-wal');
});
