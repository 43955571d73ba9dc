import { createSignal, Index, type JSX, onCleanup, untrack } from 'solid-js';
import { inLaterFrame } from '../frame-budget.ts';
import type { BlockNode } from '../markdown/message-nodes.ts';
import { Block } from './block-nodes.tsx';
import type { Drawing } from './drawing.ts';

/** A text with more blocks is laid out and drawn in parts. */
export const LONG_TEXT_BLOCKS = 60;
/** Whoever opens a chat sees the end of its last answer: so many blocks are there at once. */
const atOnce = 8;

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
  /** The place of the block, and then the block. */
  return (block: () => JSX.Element): JSX.Element => {
    const [isDrawn, setDrawn] = createSignal(false);
    waiting.push(() => setDrawn(true));
    return <>{isDrawn() ? block() : <div class="tevu-message-later" />}</>;
  };
};

/** The blocks of a whole text. Those that come while it grows are drawn as they come. */
export const MessageBlocks = (props: { nodes: readonly BlockNode[]; on: Drawing }) => {
  const count = untrack(() => props.nodes.length);
  const later = count > LONG_TEXT_BLOCKS ? count - atOnce : 0;
  const drawLater = later > 0 ? createLaterDrawing() : undefined;
  return (
    <Index each={props.nodes}>
      {(node, index) => {
        const block = () => <Block node={node()} on={props.on} />;
        return drawLater && index < later ? drawLater(block) : block();
      }}
    </Index>
  );
};
