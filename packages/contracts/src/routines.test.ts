/*
 * Pins down which values the rules for schedules, checks, waits, event data and workflow graphs
 * take and refuse. Tables pair each value with the predicate that judges it, mostly just inside or
 * just outside a limit, so a limit that moves by one shows up at once. Small builders supply
 * otherwise valid values, from which a case changes a single part. The workflow half also tests
 * which edges count as closing a loop, and which problem is named when a graph cannot run.
 */
import { describe, expect, it } from 'vitest';
import { isEventJsonValue } from './event-values.ts';
import { isAgentWait, isRoutineCheck, isRoutineSchedule, routineRecord } from './routines.ts';
import { workflowGraph, workflowGraphProblemAt, workflowLoopEdges } from './workflows.ts';

/**
 * Wraps the number 1 in `depth` lists: `nested(0)` is 1 and `nested(2)` is [[1]]. The limit on
 * depth thus falls between `nested(32)` and `nested(33)`.
 */
const nested = (depth: number): unknown => (depth === 0 ? 1 : [nested(depth - 1)]);
/**
 * Both texts are empty and the optional fields are left out, so this is about the barest wait that
 * must still be read.
 */
const wait = {
  id: 'w',
  agentId: 'a',
  note: '',
  requestMessageId: 'm',
  requestText: '',
  routineId: null,
  createdAt: '2026-01-01',
  wokenAt: null,
  wakeDeliveryId: null,
};
/**
 * A valid base whose amount of 59 is the highest for minutes. Cases below spread it and replace
 * one field, so a refusal can only come from that field.
 */
const advanced = {
  kind: 'advanced',
  months: [1],
  days: { kind: 'every-day' },
  time: { kind: 'every', amount: 59, unit: 'minutes' },
};

describe('what starts by itself', () => {
  // Upper limits and odd but valid spellings: 100,000 is the largest interval amount, and `9:30`
  // passes because the first digit of the hour is optional.
  it.each([
    [
      'the longest interval',
      isRoutineSchedule,
      { kind: 'interval', amount: 100_000, unit: 'days', anchorAt: '2026-01-01T00:00:00Z' },
    ],
    ['a leap day', isRoutineSchedule, { kind: 'once', date: '2028-02-29', time: '9:30' }],
    ['every minute of an hour', isRoutineSchedule, advanced],
    ['the root of a JSON body', isRoutineCheck, { kind: 'url', url: 'https://a.example', compare: { pointer: '/' } }],
    ['an empty note', isAgentWait, wait],
    ['data of 32 levels', isEventJsonValue, nested(32)],
    ['a long text', isEventJsonValue, 'x'.repeat(1_000_000)],
  ])('takes %s', (_name, test, value) => expect(test(value)).toBe(true));

  // Near misses of the table above: 2028 has a 29 February and 2027 has none. `constructor` guards
  // against looking up a kind through the prototype, where every plain object has that name. The
  // 5,000 pairs make 10,000 numbers although no pair is long.
  it.each([
    ['a day that never comes', isRoutineSchedule, { kind: 'once', date: '2027-02-29', time: '09:30' }],
    ['minute 60', isRoutineSchedule, { kind: 'hourly', minute: 60 }],
    ['a broken start', isRoutineSchedule, { kind: 'interval', amount: 1, unit: 'days', anchorAt: 'soon' }],
    ['no month', isRoutineSchedule, { ...advanced, months: [] }],
    ['60 minutes', isRoutineSchedule, { ...advanced, time: { kind: 'every', amount: 60, unit: 'minutes' } }],
    ['a kind of the prototype', isRoutineSchedule, { kind: 'constructor' }],
    ['a pointer without its slash', isRoutineCheck, { kind: 'url', url: 'https://a.example', compare: { pointer: 'data/x' } }],
    ['data of 33 levels', isEventJsonValue, nested(33)],
    ['too many values in small lists', isEventJsonValue, Array.from({ length: 5000 }, () => [1, 2])],
    ['infinity', isEventJsonValue, { rate: Number.POSITIVE_INFINITY }],
  ])('refuses %s', (_name, test, value) => expect(test(value)).toBe(false));

  // An error code that this side does not know must cost only `checkBroken`, not the whole
  // routine. `toEqual` ignores keys that are undefined, so it does not matter whether the field is
  // removed or left undefined.
  it('keeps a routine whose status cannot be read', () => {
    const trigger = { kind: 'webhook', routeId: 'r', url: null, eventType: null, filters: [], createdAt: '', updatedAt: '' };
    const routine = { id: 'r', name: 'R', instruction: '', active: true, timezone: 'UTC', trigger, createdAt: '', updatedAt: '' };
    expect(routineRecord.read({ ...routine, checkBroken: { code: 'of a newer host', params: {} } })).toEqual(routine);
  });
});

/**
 * The order of the ids is the order of the nodes, which the loop cases depend on; all nodes share
 * one position.
 */
const nodes = (...ids: string[]) => ids.map((id) => ({ id, kind: 'agent' as const, at: { x: 0, y: 0 }, fields: {} }));
/**
 * The two letters name both ends, so `AB` runs from A to B and is also the id. `more` is spread
 * last and can therefore replace the id or the type.
 */
const edge = (way: string, more = {}) => ({ id: way, from: way.charAt(0), to: way.charAt(1), type: 'text' as const, ...more });

describe('a workflow', () => {
  // Which edge closes a ring depends on where the walk begins. With A first, A→B→C comes back by
  // CA; with C first, C→A→B comes back by BC. In the third case D has no edge leading into it and
  // so comes first: D→B→A comes back by AB, although A is listed before D. Two ways that merely
  // meet in C close nothing.
  it.each([
    ['a ring', ['A', 'B', 'C'], ['AB', 'BC', 'CA'], ['CA']],
    ['the same ring, stacked otherwise', ['C', 'A', 'B'], ['AB', 'BC', 'CA'], ['BC']],
    ['a ring with a way in', ['A', 'B', 'D'], ['AB', 'BA', 'DB'], ['AB']],
    ['a step that follows itself', ['A'], ['AA'], ['AA']],
    ['two ways to one step', ['A', 'B', 'C'], ['AB', 'AC', 'BC'], []],
  ])('finds the edges that close a loop: %s', (_name, ids, ways, loops) =>
    expect([
      ...workflowLoopEdges(
        nodes(...ids),
        ways.map((way) => edge(way)),
      ),
    ]).toEqual(loops),
  );

  it('tells the first edge that keeps it from running', () => {
    const [a, b] = nodes('A', 'B');
    const condition = { ...a!, kind: 'condition' as const };
    // `condition` keeps the id A through the spread, so the same edges fit either kind of first
    // node. A graph without a problem gives null here, never undefined.
    const problem = (from: typeof a | typeof condition, ...edges: ReturnType<typeof edge>[]) =>
      workflowGraphProblemAt({ nodes: [from!, b!], edges })?.problem ?? null;
    expect(problem(a, edge('AB'))).toBeNull();
    expect(problem(a, edge('AB', { branch: 'yes' }))).toBe('branch');
    expect(problem(condition, edge('AB'))).toBe('condition-branch');
    // Two edges may join the same pair of steps when their branches differ. In the next case
    // neither has a branch, and a different id alone does not save the second edge from being a
    // duplicate.
    expect(problem(condition, edge('AB', { branch: 'yes' }), edge('AB', { id: 'other', branch: 'no' }))).toBeNull();
    expect(problem(a, edge('AB'), edge('AB', { id: 'again' }))).toBe('duplicate');
    expect(problem(a, edge('AB', { type: 'image' }))).toBe('port');
    expect(workflowGraphProblemAt({ nodes: [a!, { ...b!, kind: 'note' }], edges: [edge('AB')] })?.problem).toBe('annotation');
  });

  // These are refused by the rule of the graph itself: B is not among the nodes, two nodes share
  // an id, or a schedule sits on a node of kind `agent`.
  it.each([
    ['an edge to nowhere', { nodes: nodes('A'), edges: [edge('AB')], strokes: [] }],
    ['one id twice', { nodes: nodes('A', 'A'), edges: [], strokes: [] }],
    [
      'a schedule on an agent',
      { nodes: [{ ...nodes('A')[0], schedule: { kind: 'hourly', minute: 1 } }], edges: [], strokes: [] },
    ],
  ])('is refused: %s', (_name, value) => expect(workflowGraph.is(value)).toBe(false));
});
