import type { Profiler } from 'node:inspector';
import { expect, test } from 'vitest';
import { frameLabel, summarizeCpuProfile } from './cpu-profile.ts';
import { stallProfileStep } from './main-loop-profiler.ts';

const FOLDER = '/home/ada/Tevu/';
const frame = (functionName: string, url = '', lineNumber = 0): Profiler.ProfileNode['callFrame'] => ({
  functionName,
  url,
  lineNumber,
  scriptId: '0',
  columnNumber: 0,
});

test.each([
  ['parse', 'file:///home/ada/Tevu/src/main/index.js', 'parse app:index.js:42'],
  ['', '/home/ada/Tevu/src/main/index.js', '(anonymous) app:index.js:42'],
  ['parse', 'file:///home/ada/Tevu/../secret/index.js', 'parse app:index.js:42', '/home/ada'],
  ['parse', '/home/ada/Tevu/../secret/index.js', '(external)'],
  ['parse', 'file:///home/ada/project/index.js', '(external)'],
  ['parse', 'file:///home/ada/Tevu/%zz.js', '(external)'],
  ['run', 'file:///home/ada/Tevu/node_modules/a/node_modules/@scope/name/lib/x.js', 'run package:@scope/name'],
  ['listOnTimeout', 'node:internal/timers', 'listOnTimeout node:internal/timers'],
  ['writev', '', 'writev native'],
  ['', '', '(external)'],
  ['(garbage collector)', '', '(garbage collector)'],
  ['parse', String.raw`C:\Users\Ada\Tevu\main.js`, 'parse app:main.js:42', 'C:\\Users\\Ada\\Tevu'],
  ['parse', 'file:///C:/Users/Ada/Tevu/main.js', 'parse app:main.js:42', 'C:\\Users\\Ada\\Tevu\\'],
  ['parse', 'file:///home/ada/Tevu/main.js', '(external)', ''],
])('label of %j in %s', (name, url, expected, folder = FOLDER) => {
  expect(frameLabel({ callFrame: frame(name, url, 41) }, folder)).toBe(expected);
});

test('a profile is reduced to its busiest functions with their callers', () => {
  const at = (id: number, name: string, children: number[] = []): Profiler.ProfileNode => ({
    id,
    children,
    callFrame: frame(name, name.startsWith('(') ? '' : '/home/ada/Tevu/main.js', id),
  });
  const nodes = [
    at(1, '(root)', [2, 3]),
    at(2, '(idle)'),
    at(3, 'start', [4]),
    at(4, 'visit', [5]),
    at(5, 'visit', [6]),
    at(6, 'sort'),
  ];
  // Both frames of the recursion stand on one line.
  nodes[4]!.callFrame.lineNumber = 4;
  const profile = { nodes, startTime: 0, endTime: 9_999, samples: [2, 6, 6, 3, 99, 6], timeDeltas: [500, 200, 100, 200, 0, -5] };
  expect(summarizeCpuProfile(profile, FOLDER)).toEqual({
    profiledMs: 10,
    busyPct: 50,
    top: [
      { frame: 'sort app:main.js:7', selfPct: 30, stack: 'visit app:main.js:5 < start app:main.js:4' },
      { frame: 'start app:main.js:4', selfPct: 20, stack: '' },
    ],
  });
  expect(summarizeCpuProfile({ nodes, startTime: 5, endTime: 0 }, FOLDER)).toEqual({ profiledMs: 0, busyPct: 0, top: [] });
});

test.each([
  [{ running: true, stalled: true }, 'keep'],
  [{ running: true, stalled: false }, 'drop'],
  [{ running: false, stalled: false }, 'none'],
  [{ running: false, stalled: true }, 'start'],
  [{ running: false, stalled: true, startedAt: 9_900_000 }, 'none'],
  [{ running: false, stalled: true, startedAt: 1, keptAt: 9_000_000 }, 'none'],
  [{ running: false, stalled: true, startedAt: 1, keptAt: 2 }, 'start'],
])('with %j the profiler does: %s', (state, expected) => expect(stallProfileStep({ now: 10_000_000, ...state })).toBe(expected));
