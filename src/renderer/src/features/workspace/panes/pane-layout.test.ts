/*
 * Pins down the pane operations, the fitting of panes into a window, the hit test for drops and
 * the reading of saved layouts, all without a DOM. Several examples share one layout of three
 * panes, which works because no operation alters its input. Their ids rest on the numbering: the
 * first pane is p1, and a drop that splits gives the new pane and its split the same next number.
 * A property test then runs random operations in a row and checks what must hold after them.
 */
import * as fc from 'fast-check';
import { describe, expect, it } from 'vitest';
import { DIVIDER, fitPanes, need, visibleTree, zoneAt } from './pane-fit.ts';
import {
  closeLeaf,
  type DropZone,
  dropOn,
  focus,
  leavesOf,
  neighbourLeaf,
  type PaneLayout,
  paneCount,
  resizeSplit,
  singlePane,
  swapAgents,
} from './pane-layout.ts';
import { parseLayout } from './saved-layout.ts';

const agentsOf = (layout: PaneLayout): readonly string[] => leavesOf(layout.root).map(({ agentId }) => agentId);
/**
 * The agent must be in the layout: without a pane for it, reading `id` throws and the test fails
 * there.
 */
const paneOf = (layout: PaneLayout, agentId: string): string =>
  leavesOf(layout.root).find((leaf) => leaf.agentId === agentId)!.id;
/** Otto left of Pip, and Juno below Pip. */
const three = dropOn(dropOn(singlePane('otto'), 'p1', 'right', 'pip'), 'p2', 'bottom', 'juno');

describe('a layout', () => {
  it('opens a chat beside another one, and only once', () => {
    const two = dropOn(singlePane('otto'), 'p1', 'left', 'pip');
    // Number 2 goes to the new pane and to its split, and 3 is left for the next. A drop on the
    // left makes the new pane side `a`, so p2 comes before p1.
    expect(two).toEqual({
      v: 1,
      root: {
        kind: 'split',
        id: 's2',
        dir: 'row',
        ratio: 0.5,
        a: { kind: 'leaf', id: 'p2', agentId: 'pip' },
        b: { kind: 'leaf', id: 'p1', agentId: 'otto' },
      },
      focusedLeafId: 'p2',
      recent: ['p2', 'p1'],
      seq: 3,
    });
    // Otto is open in p1, so the target p2 and the zone are ignored and only the focus moves.
    expect(dropOn(two, 'p2', 'top', 'otto')).toEqual(focus(two, 'p1'));
    expect(dropOn(two, 'gone', 'top', 'juno')).toBe(two);
  });

  it('shows a fifth chat in the place of another one, wherever it is dropped', () => {
    const four = dropOn(three, 'p1', 'top', 'faye');
    // Four panes are the limit, so "left" counts as "center": Gus takes over Pip's pane and no
    // split is added.
    const five = dropOn(four, paneOf(four, 'pip'), 'left', 'gus');
    expect(agentsOf(five)).toEqual(['faye', 'otto', 'gus', 'juno']);
  });

  it('gives the room and the focus of a closed chat to what stood beside it', () => {
    // Leaves `recent` as p1, p2, p3. Beside p1 stands the split of p2 and p3, and p2 had the focus
    // later, so closing p1 hands it the focus.
    const inOtto = focus(focus(three, 'p2'), 'p1');
    expect(closeLeaf(inOtto, 'p1').focusedLeafId).toBe('p2');
    expect(closeLeaf(inOtto, 'p3')).toMatchObject({ focusedLeafId: 'p1', recent: ['p1', 'p2'] });
    const last = closeLeaf(closeLeaf(three, 'p3'), 'p2');
    expect(closeLeaf(last, 'p1')).toBe(last);
  });

  it('trades two chats and moves the focus in reading order', () => {
    expect(agentsOf(swapAgents(three, 'p1', 'p3'))).toEqual(['juno', 'pip', 'otto']);
    expect(swapAgents(three, 'p1', 'p1')).toBe(three);
    // The focus is on p3, the last of three: one step on wraps round to p1, one step back is p2,
    // and with p2 skipped it is p1.
    expect([neighbourLeaf(three, 1), neighbourLeaf(three, -1), neighbourLeaf(three, -1, new Set(['p2']))]).toEqual([
      'p1',
      'p2',
      'p1',
    ]);
    expect(neighbourLeaf(singlePane('otto'), 1)).toBeNull();
  });

  it('holds its promises whatever a person does, and reads back as it was saved', () => {
    // Six agents for at most four panes, so that the runs also reach drops that replace a chat.
    // Pane ids that a layout lacks are wanted too: such a step must change nothing.
    const agent = fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f');
    const pane = fc.constantFrom('p1', 'p2', 'p3', 'p4', 'p5', 'p6');
    const step = fc.oneof(
      fc.tuple(pane, fc.constantFrom<DropZone>('left', 'right', 'top', 'bottom', 'center'), agent).map(
        ([id, zone, agentId]) =>
          (layout: PaneLayout) =>
            dropOn(layout, id, zone, agentId),
      ),
      pane.map((id) => (layout: PaneLayout) => closeLeaf(layout, id)),
      pane.map((id) => (layout: PaneLayout) => focus(layout, id)),
      fc.tuple(pane, pane).map(
        ([one, other]) =>
          (layout: PaneLayout) =>
            swapAgents(layout, one, other),
      ),
      fc.double({ noNaN: true }).map((ratio) => (layout: PaneLayout) => resizeSplit(layout, 's2', ratio)),
    );
    // The ratio may be infinite but not NaN: `clampRatio` brings infinity to 0.1 or 0.9, whereas
    // NaN would pass through it and turn into null in JSON.
    fc.assert(
      fc.property(fc.array(step, { maxLength: 30 }), (steps) => {
        const layout = steps.reduce((current, change) => change(current), singlePane('a'));
        const panes = leavesOf(layout.root).map(({ id }) => id);
        expect(new Set(agentsOf(layout)).size).toBe(paneCount(layout));
        // Sorted, because only the membership counts here: `recent` names every open pane once and
        // no closed one.
        expect([...layout.recent].sort()).toEqual([...panes].sort());
        expect(layout.recent[0]).toBe(layout.focusedLeafId);
        expect(parseLayout(JSON.parse(JSON.stringify(layout)))).toEqual(layout);
      }),
    );
  });
});

it('hides the chats out of focus longest until the others have room', () => {
  const minimums = { width: 100, height: 50 };
  // Pip above Juno needs 100 by 50 + 8 + 50, and Otto beside them adds 100 + 8 to the width: 208
  // by 108.
  const room = need(three.root, new Set(), minimums);
  expect(room).toEqual({ width: 200 + DIVIDER, height: 100 + DIVIDER });
  expect(fitPanes(three, room, minimums)).toEqual({ hidden: [], visible: ['p1', 'p2', 'p3'] });
  // One pixel short at 207, p1 goes first, as it is last in `recent`. The column that remains
  // needs 100 by 108 and fits.
  expect(fitPanes(three, { ...room, width: room.width - 1 }, minimums)).toEqual({ hidden: ['p1'], visible: ['p2', 'p3'] });
  const tiny = fitPanes(three, { width: 1, height: 1 }, minimums);
  expect(tiny).toEqual({ hidden: ['p1', 'p2'], visible: ['p3'] });
  expect(visibleTree(three, new Set(tiny.hidden))).toMatchObject({ kind: 'leaf', agentId: 'juno' });
});

// In a pane of 400 the band is 88 deep, since 400 × 0.22 is more than 48. At 88 the depth is
// exactly 1 and counts as the center; at 20, 20 left and top tie, and left wins as the first in
// the list.
it.each([
  [{ x: 200, y: 200 }, 'center'],
  [{ x: 10, y: 200 }, 'left'],
  [{ x: 395, y: 200 }, 'right'],
  [{ x: 40, y: 20 }, 'top'],
  [{ x: 20, y: 20 }, 'left'],
  [{ x: 200, y: 399 }, 'bottom'],
  [{ x: 88, y: 200 }, 'center'],
])('finds what lies under %o', (point, zone) => {
  expect(zoneAt({ width: 400, height: 400 }, point)).toBe(zone);
});

const leaf = (id: string, agentId = `agent of ${id}`) => ({ kind: 'leaf', id, agentId });
const split = (id: string, a: unknown, b: unknown) => ({ kind: 'split', id, dir: 'row', a, b });

describe('a saved layout', () => {
  it('is repaired where that loses nothing', () => {
    // The focus names a split, so the first pane gets it. The unknown id drops out of `recent`,
    // and `seq` rises to 8 because p7 is taken.
    const root = split('s3', leaf('p3'), leaf('p7'));
    expect(parseLayout({ root, focusedLeafId: 's3', recent: ['gone', 'p7'], seq: 1 })).toMatchObject({
      focusedLeafId: 'p3',
      recent: ['p3', 'p7'],
      seq: 8,
      root: { ratio: 0.5 },
    });
    expect(parseLayout({ root: leaf('main') })?.seq).toBe(2);
  });

  // The five panes are nested just shallow enough to be read, so it is the limit on panes that
  // refuses them.
  it.each([
    ['no layout', 'p1'],
    ['the same pane twice', { root: split('s1', leaf('p1', 'a'), leaf('p1', 'b')) }],
    ['the same agent twice', { root: split('s1', leaf('p1', 'a'), leaf('p2', 'a')) }],
    ['a side that is missing', { root: split('s1', leaf('p1'), null) }],
    [
      'five panes',
      { root: ['2', '3', '4', '5'].reduce<unknown>((rest, id) => split(`s${id}`, leaf(`p${id}`), rest), leaf('p1')) },
    ],
  ])('is refused with %s', (_fault, value) => {
    expect(parseLayout(value)).toBeNull();
  });
});
