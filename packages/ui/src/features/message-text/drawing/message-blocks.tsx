import { createMemo, createSignal, Index, onCleanup, Show, untrack } from 'solid-js';
import { inLaterFrame } from '../frame-budget.ts';
import type { BlockNode } from '../markdown/message-nodes.ts';
import { BlockNodes } from './block-nodes.tsx';
import type { Drawing } from './drawing.ts';

type Blocks = readonly BlockNode[];

/** The browser looks after each part of a long text by itself, so they must not be too many. */
const partLength = 8;
/** Whoever opens a chat sees the end of its last answer: so many parts are there at once. */
const atOnce = 2;

const isSame = (a: Blocks | undefined, b: Blocks): boolean =>
  a?.length === b.length && a.every((block, index) => block === b[index]);

/** The blocks in parts, with the earlier list in place of each that holds the same. */
const partsOf = (blocks: Blocks, before: readonly Blocks[] = []): readonly Blocks[] =>
  Array.from({ length: Math.ceil(blocks.length / partLength) }, (_, index) => {
    const part = blocks.slice(index * partLength, (index + 1) * partLength);
    const earlier = before[index];
    return earlier && isSame(earlier, part) ? earlier : part;
  });

/** Draws what waits in the frames that follow, from both ends to the middle. */
const createLaterDrawing = () => {
  const waiting: (() => void)[] = [];
  let isFromEnd = false;
  const next = (): void => {
    isFromEnd = !isFromEnd;
    (isFromEnd ? waiting.pop() : waiting.shift())?.();
    if (waiting.length > 0) cancel = inLaterFrame(next);
  };
  let cancel = inLaterFrame(next);
  onCleanup(() => cancel());
  return (draw: () => void): void => void waiting.push(draw);
};

/** The blocks of a whole text. Of a long one only the end is there at once; what comes while it grows is drawn as it comes. */
export const MessageBlocks = (props: { nodes: Blocks; on: Drawing }) => {
  const parts = createMemo<readonly Blocks[]>((before) => partsOf(props.nodes, before));
  const later = untrack(() => parts().length) - atOnce;
  const drawLater = later > 0 ? createLaterDrawing() : undefined;
  return (
    <Index each={parts()}>
      {(part, index) => {
        const waits = drawLater !== undefined && index < later;
        const [isDrawn, setDrawn] = createSignal(!waits);
        if (waits) drawLater(() => setDrawn(true));
        return (
          <div class={isDrawn() ? 'tevu-message-part' : 'tevu-message-part tevu-message-later'}>
            <Show when={isDrawn()}>
              <BlockNodes nodes={part()} on={props.on} />
            </Show>
          </div>
        );
      }}
    </Index>
  );
};
