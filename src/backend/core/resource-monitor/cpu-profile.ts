/** Reduces a CPU profile to its busiest functions, in labels that never hold the path of a person's folder. */
import type { Profiler } from 'node:inspector';

const TOP_COUNT = 10;
const STACK_DEPTH = 12;
const MAX_STACK_LENGTH = 600;
const STACK_SEPARATOR = ' < ';
const MAX_NAME_LENGTH = 80;
const MAX_FILE_LENGTH = 50;
const MAX_LINE = 99_999_999;

const IDLE = '(idle)';
const ROOT = '(root)';
const EXTERNAL = '(external)';
const ANONYMOUS = '(anonymous)';
const ENGINE_NAMES: readonly string[] = [IDLE, ROOT, '(program)', '(garbage collector)'];

const FUNCTION_NAME = /^[\w$#.<> ]+$/;
const FILE_NAME = /^[\w.-]+\.[a-z]{2,4}$/;
const PACKAGE_NAME = /^(?:@[\w.-]+\/)?[\w.-]+$/;
const BUILT_IN_MODULE = /^node:[\w./]+$/;
const INSTALLED_PACKAGES = '/node_modules/';

const comparable = (path: string): string => path.replaceAll('\\', '/').replace(/^\/(?=[A-Za-z]:\/)/, '');

const pathOf = (url: string): string | null => {
  if (!url.startsWith('file:')) return url;
  try {
    return decodeURIComponent(new URL(url).pathname);
  } catch {
    return null;
  }
};

const packageOf = (path: string): string | null => {
  const [first = '', second = ''] = path.split('/');
  const name = first.startsWith('@') ? `${first}/${second}` : first;
  return PACKAGE_NAME.test(name) ? `package:${name}` : null;
};

/** Where a function lives, when that may be told. */
export const framePlace = (url: string, lineNumber: number, codeFolder: string): string | null => {
  if (url === '') return 'native';
  if (url.startsWith('node:')) return BUILT_IN_MODULE.test(url) && url.length <= 65 ? url : null;
  const address = pathOf(url);
  const folder = comparable(codeFolder).replace(/\/+$/, '');
  if (address === null || folder === '') return null;
  const path = comparable(address);
  if (!path.startsWith(`${folder}/`) || path.split('/').some((part) => part === '.' || part === '..')) return null;
  const installed = path.lastIndexOf(INSTALLED_PACKAGES);
  if (installed >= folder.length) return packageOf(path.slice(installed + INSTALLED_PACKAGES.length));
  const file = path.slice(path.lastIndexOf('/') + 1);
  if (!FILE_NAME.test(file) || file.length > MAX_FILE_LENGTH) return null;
  return `app:${file}:${Math.min(Math.max(Math.trunc(lineNumber) + 1, 0), MAX_LINE)}`;
};

export const frameLabel = ({ callFrame }: Pick<Profiler.ProfileNode, 'callFrame'>, codeFolder: string): string => {
  const { functionName, url, lineNumber } = callFrame;
  if (ENGINE_NAMES.includes(functionName)) return functionName;
  const place = framePlace(url, lineNumber, codeFolder);
  const isNamed = FUNCTION_NAME.test(functionName) && functionName.length <= MAX_NAME_LENGTH;
  if (place === null || (place === 'native' && !isNamed)) return EXTERNAL;
  return `${isNamed ? functionName : ANONYMOUS} ${place}`;
};

export interface BusyFunction {
  readonly frame: string;
  /** Its share of the sampled time, in percent. */
  readonly selfPct: number;
  /** The callers of its heaviest path, nearest first. */
  readonly stack: string;
}
export interface ProfileSummary {
  readonly profiledMs: number;
  readonly busyPct: number;
  readonly top: readonly BusyFunction[];
}

const selfTimes = ({ samples = [], timeDeltas = [] }: Profiler.Profile): Map<number, number> => {
  const times = new Map<number, number>();
  for (const [position, node] of samples.entries()) {
    const delta = timeDeltas[position] ?? 0;
    if (delta > 0) times.set(node, (times.get(node) ?? 0) + delta);
  }
  return times;
};

export const summarizeCpuProfile = (profile: Profiler.Profile, codeFolder: string): ProfileSummary => {
  const labels = new Map(profile.nodes.map((node) => [node.id, frameLabel(node, codeFolder)]));
  const parents = new Map(profile.nodes.flatMap(({ id, children = [] }) => children.map((child) => [child, id] as const)));
  const labelOf = (node: number): string => labels.get(node) ?? EXTERNAL;

  let total = 0;
  let idle = 0;
  const busy = new Map<string, { self: number; heaviest: number; heaviestSelf: number }>();
  for (const [node, self] of selfTimes(profile)) {
    const label = labelOf(node);
    total += self;
    if (label === IDLE) idle += self;
    if (label === IDLE || label === ROOT) continue;
    const entry = busy.get(label) ?? { self: 0, heaviest: node, heaviestSelf: 0 };
    entry.self += self;
    if (self > entry.heaviestSelf) Object.assign(entry, { heaviest: node, heaviestSelf: self });
    busy.set(label, entry);
  }
  const share = (time: number): number => (total === 0 ? 0 : Math.round((time / total) * 1000) / 10);

  const callersOf = (node: number): string => {
    const callers: string[] = [];
    let length = 0;
    for (let caller = parents.get(node); caller !== undefined && callers.length < STACK_DEPTH; caller = parents.get(caller)) {
      const label = labelOf(caller);
      if (label === ROOT) break;
      if (label === callers.at(-1)) continue;
      length += label.length + STACK_SEPARATOR.length;
      if (length > MAX_STACK_LENGTH) break;
      callers.push(label);
    }
    return callers.join(STACK_SEPARATOR);
  };

  const top = [...busy].sort(([, one], [, other]) => other.self - one.self).slice(0, TOP_COUNT);
  return {
    profiledMs: Math.max(0, Math.round((profile.endTime - profile.startTime) / 1000)),
    busyPct: share(total - idle),
    top: top.map(([frame, { self, heaviest }]) => ({ frame, selfPct: share(self), stack: callersOf(heaviest) })),
  };
};
